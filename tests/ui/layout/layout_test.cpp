/*
 * Builds small trees with Boxes, lays them out and checks the boxes, the vertices of the draw list
 * or the events that come out. The largest test compares the boxes with areas measured by a
 * script, and others work the expected numbers out from the 24px lines that Boxes sets for the
 * body. Markup, style sheets and images are also tested without a tree. The tests of input use the
 * fixture Pointing, which feeds events to the tree and writes down what a node hears. A change of
 * style shows in the draw list only after another frame().
 */
#include "tests/output_of.h"
#include "tests/ui/layout/boxes.h"
#include "ui/layout/text/markup.h"
#include "ui/layout/text/text_field.h"

#include <SDL.h>
#include <gtest/gtest.h>

#include <fstream>
#include <random>
#include <set>

using namespace zarnui;

// Each line is the style of a box and, behind a bar, its text.
static void compare_tree(const std::vector<std::string>& lines, std::istream& areas)
{
    Boxes boxes;
    std::vector<Node*> path{boxes.tree.root};
    for (const std::string& line : lines) {
        // Without a bar this is npos, and substr then takes the whole line as the style.
        const std::size_t bar = line.find(" | ");
        // Two blanks of indent are one level. A line with four of them gives 4 / 2 + 1 = 3, so the
        // path keeps the root and two ancestors, and the new box goes into the last of these.
        path.resize(line.find_first_not_of(' ') / 2 + 1);
        path.push_back(&boxes.add(*path.back(), line.substr(0, bar)));
        if (bar != line.npos) path.back()->set_markup(line.substr(bar + 3));
    }
    boxes.frame();
    for (std::size_t i = 0; i < lines.size(); ++i) {
        // nodes[0] is the body, which has no line, hence the + 1.
        const Node& node = boxes.nodes[i + 1];
        for (const float ours : {node.corner().x, node.corner().y, node.box.border_box.size.x, node.box.border_box.size.y}) {
            float theirs;
            // The four numbers are read for a hidden box too, or the stream would fall out of step
            // with the lines behind it. A failure here leaves only this function, not the test.
            ASSERT_TRUE(areas >> theirs) << lines[i];
            if (node.style.is_displayed()) { EXPECT_NEAR(ours, theirs, 0.5) << lines[i]; }
        }
    }
}

TEST(Layout, BoxesAreThoseOfABrowser)
{
    std::ifstream file("tests/ui/layout/boxes.txt");
    ASSERT_TRUE(file);
    std::istringstream areas =
        output_of("tests/ui/layout/measure_boxes.py '" + get_asset_path("InterVariable.ttf").string() + "'");
    std::vector<std::string> tree;
    for (std::string line; std::getline(file, line);) {
        // A blank line ends a tree. The exchange hands it over and leaves an empty one for the
        // next lines.
        if (line.empty()) compare_tree(std::exchange(tree, {}), areas);
        else if (line[0] != '#') tree.push_back(line);
    }
    // The last tree has no blank line behind it. After it the script's output must be used up; a
    // word left over means that it measured more boxes than were built.
    compare_tree(tree, areas);
    std::string more;
    EXPECT_FALSE(areas >> more);
}

// "Before" fills a line of 24px, so the first block begins at 24, the second at 24 + 10 = 34, and
// the words behind them at 34 + 20 = 54.
TEST(Layout, BlocksAmongWordsHaveLinesOfTheirOwn)
{
    Boxes boxes;
    Node& words = boxes.add("display: inline");
    words.set_markup("Before");
    Node &first = boxes.add(words, "height: 10px"), &second = boxes.add(words, "height: 20px");
    Node& behind = boxes.add("display: inline-block");
    behind.set_markup("Behind");
    boxes.frame();
    for (const auto& [node, top] : {std::pair{&first, 24.f}, {&second, 34.f}, {&behind, 54.f}})
        EXPECT_NEAR(node->corner().y, top, 0.01);
}

TEST(Layout, AJustifiedTextReachesBothEdgesExceptInItsLastLine)
{
    Boxes boxes;
    boxes.add("width: 200px; text-align: justify").set_markup("These words need more than one line");
    boxes.frame();
    float first_line = 0, last_line = 0;
    for (const Vertex& vertex : boxes.list.vertices) {
        // Nothing but letters is painted, and a line is 24px high, so the height of a vertex tells
        // its line. The furthest x of each line is how far its words reach.
        float& reach = vertex.position.y < 24 ? first_line : last_line;
        reach = std::max(reach, vertex.position.x);
    }
    EXPECT_NEAR(first_line, 200, 2);
    EXPECT_LT(last_line, 180);
}

// The marked words start behind others and are too long for one line, so painting them anew must
// find the same breaks. The vertices are compared one by one, in order.
TEST(Layout, WordsStayInTheirLinesWhenTheirColourChanges)
{
    Boxes boxes;
    Node& paragraph = boxes.add("width: 300px");
    paragraph.set_markup("A few words before ");
    Node& marked = boxes.add(paragraph, "display: inline");
    marked.set_markup("it goes on in the next line");
    const auto places = [&] {
        boxes.frame();
        std::vector<Point> places;
        for (const Vertex& vertex : boxes.list.vertices) places.push_back(vertex.position);
        return places;
    };
    const std::vector<Point> before = places();
    marked.set(Property::Color, Color{255, 0, 0, 255});
    EXPECT_EQ(places(), before);
}

TEST(Layout, ATextKeepsItsHeightWhenWhatStoodBesideItGoes)
{
    // Three ways for a box to leave the line: not displayed, out of the flow, or out of the tree.
    // Each must lead to a new layout of the parent, whose height is then one line of 24px, even if
    // its text is just a break.
    const std::function<void(Node&)> ways[] = {
        [](Node& node) { node.set(Property::Display, Keyword(Display::None)); },
        [](Node& node) { node.set(Property::Position, Keyword(Position::Absolute)); },
        [](Node& node) { node.detach(); },
    };
    for (const char* const text : {"Score", "<br/>"})
        for (const auto& go : ways) {
            Boxes boxes;
            Node& score = boxes.add("display: inline-block");
            score.set_markup(text);
            Node& points = boxes.add(score, "display: inline");
            points.set_markup("100");
            boxes.frame();
            go(points);
            boxes.frame();
            EXPECT_EQ(score.box.border_box.size.y, 24) << text;
        }
}

// Or they would reach into the next word, or out of their box.
TEST(Layout, ItalicsLeanAboutTheirMiddle)
{
    constexpr float size = 200;
    Boxes boxes;
    Fonts& fonts = boxes.stage.fonts;
    for (const char32_t letter : {U'm', U'ⲟ'}) {  // the second is from the fallback
        const auto area = [&](bool italic) {
            Font& font = fonts.font(400, italic);
            return fonts.picture(font, fonts.shape(font, {letter}).at(0), size, 0).area;
        };
        const Rect upright = area(false), leaning = area(true);
        // A lean makes the letter wider, here by more than 0.02 * 200 = 4, which proves that it
        // leans at all. Its middle may then move by 0.03 * 200 = 6 at most; a lean about the
        // baseline would push it further to the right.
        EXPECT_GT(leaning.size.x, upright.size.x + 0.02f * size);
        EXPECT_NEAR(leaning.start.x + leaning.size.x / 2, upright.start.x + upright.size.x / 2, 0.03 * size);
    }
}

TEST(Layout, AFieldsTextStandsOnTheLineOfTheWordsBesideIt)
{
    Boxes boxes;
    boxes.add("display: inline").set_markup("x");
    Node& field = boxes.add("display: inline-block; height: 60px", "input");
    field.field()->set_text("x");
    boxes.frame();
    std::set<float> heights;
    for (const Vertex& vertex : boxes.list.vertices) heights.insert(vertex.position.y);
    // Two letters of four corners each make 8 vertices. If both stand on the same line, they share
    // one upper and one lower edge, so only 2 heights are left, although the field is 60px high.
    EXPECT_EQ(boxes.list.vertices.size(), 8u);
    EXPECT_EQ(heights.size(), 2u);
}

TEST(Layout, PicturesKeepTheirShapeAndFollowTheirImage)
{
    Boxes boxes;
    Node &wide = boxes.add("width: 50%", "img"), &high = boxes.add("position: absolute; height: 30dp", "img");
    Node& plain = boxes.add("", "img");
    for (Node* const node : {&wide, &high, &plain}) node->set_source("?/picture");
    // At this height a dp is half a pixel, so the 30dp below come to 15px.
    boxes.stage.size = {800, 540};
    boxes.frame();
    // Without an image yet, the box is a single pixel and nothing is painted.
    EXPECT_EQ(plain.box.border_box.size, (Point{1, 1}));
    EXPECT_TRUE(boxes.list.indices.empty());

    const std::vector<uint8_t> pixels(4 * 4 * 4);
    Images& images = boxes.stage.images;
    images.queue_image_from_bytes_rgba32("?/picture", pixels, 4, 2);
    // The name is already taken, so this one is ignored and the image stays 4 by 2: half of 800
    // gives 400 by 200, and a height of 15 gives a width of 30.
    images.queue_image_from_bytes_rgba32("?/picture", pixels, 4, 4);
    boxes.frame();
    EXPECT_EQ(wide.box.border_box.size, (Point{400, 200}));
    EXPECT_EQ(high.box.border_box.size, (Point{30, 15}));

    // Releasing makes the name free for another image. The second call finds nothing and says so.
    EXPECT_TRUE(images.release_image("?/picture"));
    EXPECT_FALSE(images.release_image("?/picture"));
    images.queue_image_from_bytes_rgba32("?/picture", pixels, 4, 4);
    boxes.frame();
    EXPECT_EQ(plain.box.border_box.size, (Point{4, 4}));
}

TEST(Layout, DamagedImagesShowNothing)
{
    Images images;
    const std::vector<uint8_t> bytes{0x89, 'P', 'N', 'G', 1, 2, 3, 4};
    // These bytes begin like a PNG, but no picture follows.
    images.queue_image_from_bytes("file", bytes);
    // Two by two pixels need 16 bytes, and there are 8.
    images.queue_image_from_bytes_rgba32("short", bytes, 2, 2);
    // 2^31 * 2^31 * 4 is 2^64, which is 0 in 64 bits, so a plain check of the size would let 8
    // bytes pass as enough.
    images.queue_image_from_bytes_rgba32("wraps", bytes, 1u << 31, 1u << 31);
    images.queue_image_from_bytes_rgba32("empty", bytes, 0, 1);
    for (const char* const name : {"file", "short", "wraps", "empty"}) EXPECT_FALSE(images.find(name)) << name;
    EXPECT_FALSE(images.draw_svg("zarn.rcss", {10, 10}));
}

TEST(Layout, AnyNumbersAndAnyTextArePainted)
{
    Boxes boxes;
    // The fixed seed lets a failure be repeated with the same build.
    std::mt19937 random(1);
    constexpr float numbers[] = {0, -1, 0.3f, 25, 1e30f, -1e30f, INFINITY, NAN};
    constexpr const char* pieces[] = {"<b>", "</b>", "<", ">", "&", "\xFF", "\xE2\x82", "word ", "<br/>", "</p>", "\n", "😀"};
    for (int round = 0; round < 300; ++round) {
        // The parent is any node so far, so the tree grows both deep and broad. A reference into
        // the deque stays valid while add appends to it.
        Node& node = boxes.add(boxes.nodes[random() % boxes.nodes.size()], random() % 4 ? "" : "position: absolute");
        // This gives the values from 1 to TableCell; 0 is left out.
        node.set(Property::Display, Keyword(Display(1 + random() % int(Display::TableCell))));
        // Lengths go only to properties numbered below Position, and keywords to the five from
        // OverflowX on.
        for (int i = 0; i < 4; ++i)
            node.set(Property(random() % int(Property::Position)),
                     Length{numbers[random() % std::size(numbers)], Unit(random() % 5)});
        node.set(Property::OverflowX + int(random() % 5), Keyword(random() % 4));
        // Another piece follows in 7 of 8 cases, so a text has about 7 pieces on average, and
        // sometimes none.
        std::string text;
        while (random() % 8) text += pieces[random() % std::size(pieces)];
        node.set_markup(text);
    }
    boxes.frame();
    ASSERT_FALSE(boxes.list.indices.empty());
    EXPECT_LT(std::ranges::max(boxes.list.indices), boxes.list.vertices.size());
    // The sum isn't finite if one of the two isn't, so one check serves both.
    for (const Vertex& vertex : boxes.list.vertices) ASSERT_TRUE(std::isfinite(vertex.position.x + vertex.position.y));
}

TEST(Markup, WhatIsBrokenIsShownHarmlessly)
{
    // An entity without its semicolon stays as written. </b> also closes the <x> inside it, and a
    // stray </z> is dropped. A bare attribute counts as a class just like class="". In the last
    // case the six bytes behind the ä fit no letter, and each becomes a replacement sign.
    const std::pair<std::string, std::string> cases[] = {
        {"a &lt;&amp;&gt; &quot; &nbsp", "a <&> \" &nbsp"},
        {"1 < 2 <b", "1 < 2 <b"},
        {"a<b>b<x y>c</b>d</z>", "a[b.:b][x.y:c]d"},
        {"<zarn-color primary>a<zarn-color class=\"warning\">b", "[zarn-color.primary:a][zarn-color.warning:b]"},
        {"a<br />b<hr/>c", "a\u2028bc"},
        {"\xC3\xA4\xFF\xED\xA0\x80\xE2\x82", "ä\uFFFD\uFFFD\uFFFD\uFFFD\uFFFD\uFFFD"},
    };
    for (const auto& [text, expected] : cases) {
        const Markup markup(text);
        std::string found;
        for (const auto& [letters, index] : markup.pieces) {
            const Markup::Span& span = markup.spans[index];
            // Index 0 is the text outside of all tags, which is shown bare. Other pieces become
            // [tag.class:letters].
            found += index ? "[" + span.tag + "." + span.class_name + ":" + to_utf8(letters) + "]" : to_utf8(letters);
        }
        EXPECT_EQ(found, expected);
    }
}

TEST(StyleSheet, PropertiesAreDescribedAsASheetSetsThem)
{
    // The bars become semicolons to make a rule and come back between the described lines. As the
    // whole texts are compared, the order and the spelling of the values count too.
    constexpr std::string_view text = "left: auto|width: 50%|padding: 4dp|gap: 3px|opacity: 0.5|display: inline-block|"
                                      "font-weight: 700|background: #01020304|";
    StyleSheet sheet;
    std::string rule = "a {" + std::string(text) + "}", described;
    std::ranges::replace(rule, '|', ';');
    sheet.add(rule);
    for (const std::string& line : describe(sheet.match({"a"}))) described += line + "|";
    EXPECT_EQ(described, text);
}

TEST(StyleSheet, TheMoreSpecificAndThenTheLaterRuleWins)
{
    StyleSheet sheet;
    // The broken parts must cost only themselves: the 9s must never win, and the unfinished
    // b:active at the end must not take effect.
    sheet.add(
        "a b { opacity: 1 } b { opacity: 2 } b.c { opacity: 3 } /* b.c { opacity: 9 } */ b:hover:not(:active) { opacity: 4 }"
        "b:before { opacity: 9 } b { what: ever; opacity: much; : } }{ b:active { opacity");
    sheet.add("b { opacity: 5 }");
    const Subject a{"a"}, between{"x", {}, false, false, &a};
    // A plain b gets 5 from the later sheet. Below an a, even with an x between, "a b" wins with
    // 1. The class gives 3, and hover with :not(:active) outweighs it with 4. Once b is active as
    // well, that rule fails and 5 is back.
    const std::pair<Subject, float> cases[] = {
        {{"b"}, 5}, {{"b", {}, false, false, &between}, 1}, {{"b", "c"}, 3}, {{"b", "c", true}, 4}, {{"b", {}, true, true}, 5}};
    for (const auto& [subject, opacity] : cases)
        EXPECT_EQ(sheet.match(subject).find<Length>(Property::Opacity)->value, opacity);
}

namespace {

// The fixture is itself the sink, so a test hears a node by setting node.sink = this. What it
// hears gathers in one string until after() takes it.
struct Pointing : testing::Test, Boxes, EventSink {
    std::string heard;

    void on_event(NodeEvent& event) override
    {
        // Indexed by event.kind, so the order has to be that of the kinds.
        constexpr const char* names[] = {"click", "press", "release", "drag",  "key", "enter",
                                         "leave", "focus", "blur",    "start", "end", "change"};
        heard += names[event.kind] + std::string(" ");
    }
    // Returns what was heard since the last call and empties it, so each expectation covers its
    // own events alone.
    std::string after(std::initializer_list<InputEvent> events)
    {
        for (const InputEvent& event : events) tree.input(stage, event);
        return std::exchange(heard, "");
    }
    static InputEvent down(float x, float y) { return PointerButton{{x, y}, 0, true}; }
    static InputEvent up(float x, float y) { return PointerButton{{x, y}, 0, false}; }
};

}

TEST_F(Pointing, ClicksAndDrags)
{
    Node& button = add("width: 100px; height: 100px; tab-index: auto");
    add(button, "height: 50px");
    button.sink = this;
    // Pressed on the inner box and released below it, but still in the button: that is a click of
    // the button.
    EXPECT_EQ(after({down(10, 10), up(10, 70)}), "enter focus press release click ");
    // Released outside, the button hears neither a release nor a click. It keeps the focus, so the
    // space bar below still clicks it, until a press elsewhere takes the focus and the return key
    // goes unheard.
    EXPECT_EQ(after({down(10, 10), PointerMoved{{200, 10}}, up(200, 10)}), "press leave ");
    EXPECT_EQ(after({KeyPressed{SDLK_SPACE}, down(200, 10), KeyPressed{SDLK_RETURN}}), "key click blur ");
    button.set(Property::Drag, Keyword(Drag::Drag));
    // One pixel is not yet a drag and ends in a click; twenty pixels are one, and no click
    // follows.
    EXPECT_EQ(after({down(10, 10), PointerMoved{{11, 10}}, up(11, 10)}), "enter focus press release click ");
    EXPECT_EQ(after({down(10, 10), PointerMoved{{30, 10}}, up(30, 10)}), "press start drag release end ");
    // The pointer leaving the window doesn't end the drag, which goes on until the button is let
    // go.
    EXPECT_EQ(after({down(10, 10), PointerMoved{{30, 10}}, PointerLeft{}}), "press start drag ");
    EXPECT_EQ(after({PointerMoved{{-9, 10}}, up(-9, 10), PointerLeft{}}), "leave drag end ") << "also outside of the window";
}

TEST_F(Pointing, ACopyOfWhatIsDraggedFollowsThePointer)
{
    Node& box = add("width: 20px; height: 20px; drag: clone");
    add(box, "width: 10px; height: 10px; margin: 5px; background: #ff0000");
    const auto places = [&] {
        frame();
        std::set<float> lefts;
        for (const Vertex& vertex : list.vertices)
            if (vertex.color == Color{255, 0, 0, 255}) lefts.insert(vertex.position.x);
        return lefts;
    };
    after({down(10, 10), PointerMoved{{50, 10}}});
    // The red box has its edges at 5 and 15. The pointer went from 10 to 50, so the copy lies 40
    // further on, at 45 and 55, while the box itself stays.
    EXPECT_EQ(places(), (std::set<float>{5, 15, 45, 55}));
    after({PointerMoved{{60, 10}}});
    EXPECT_EQ(places(), (std::set<float>{5, 15, 55, 65}));
    after({up(60, 10)});
    EXPECT_EQ(places(), (std::set<float>{5, 15}));
}

TEST_F(Pointing, AnInlineBoxIsOnlyHitWhereItsLinesAre)
{
    Node& paragraph = add("width: 200px");
    paragraph.set_markup("A few words before ");
    Node& marked = add(paragraph, "display: inline");
    marked.set_markup("it goes on in the next line");
    frame();
    // The marked words run on into the second line, from 24 to 48, so a rectangle around them
    // would cover the start and the end of the first line too. Both of these belong to the
    // paragraph.
    for (const auto& [position, node] : {std::pair{Point{5, 10}, &paragraph}, {{195, 10}, &paragraph}, {{5, 36}, &marked}}) {
        after({PointerMoved{position}});
        EXPECT_EQ(tree.hovered(), node) << position.x << " " << position.y;
    }
}

TEST_F(Pointing, TheTopmostBoxIsHit)
{
    Node& clipping = add("width: 100px; height: 100px; overflow: hidden");
    // It is moved to the heights 30 to 50 and so overlaps the next box, which lies at 20 to 70. At
    // 40 the positioned one is on top. Beyond 100 its width is clipped.
    Node& raised = add(clipping, "position: relative; top: 30px; width: 300px; height: 20px");
    Node& flowing = add(clipping, "height: 50px");
    Node& turned = add("width: 100px; height: 20px");
    // 200% of its width moves the box to 200 to 300, and the turn about its middle (250, 110)
    // stands it upright, from 240 to 260 and from 60 to 160. So (250, 150) hits it, and (210, 110)
    // no longer does.
    turned.set(Property::Transform,
               Transform{{TransformStep::Translate, {200, 0}, Unit::Percent}, {TransformStep::Rotate, {90, 0}}});
    add("position: absolute; top: 0; width: 100%; height: 100%; pointer-events: none");
    add("position: absolute; top: 0; width: 100%; height: 100%; visibility: hidden");
    const std::pair<Point, Node*> cases[] = {
        {{10, 40}, &raised}, {{10, 60}, &flowing}, {{150, 40}, tree.root}, {{250, 150}, &turned}, {{210, 110}, tree.root}};
    for (const auto& [position, node] : cases) {
        after({PointerMoved{position}});
        EXPECT_EQ(tree.hovered(), node) << position.x << " " << position.y;
    }
}

TEST_F(Pointing, Scrolling)
{
    stage.size = {1440, 1080};
    Node& box = add("width: 100px; height: 100px; overflow: auto");
    add(box, "height: 300px");
    Node& last = add(box, "height: 40px");
    add(box, "height: 60px");
    // The lower edge of the last box, at 300 + 40, is brought to that of the view: 340 - 100 = 240
    // is scrolled, and the box appears at 300 - 240 = 60.
    tree.scroll_into_view(last, false);
    frame();
    EXPECT_EQ(last.corner().y, 60);

    // One notch is 100px, from 240 to 140, and takes several frames. The box under the resting
    // pointer changes on the way, without any move of it.
    after({WheelTurned{{10, 70}, {0, -1}}});
    frame();
    EXPECT_TRUE(box.scroll.y < 240 && box.scroll.y > 140);
    for (int i = 0; i < 30; ++i) frame();
    EXPECT_EQ(box.scroll.y, 140);
    EXPECT_NE(tree.hovered(), &last);

    // The content is 400 high and the view 100, so 10px on the scroll bar are 40px of content: 140
    // + 40 = 180. The drag holds on though the pointer is far off the bar.
    after({down(95, 40), PointerMoved{{300, 50}}, up(300, 50)});
    EXPECT_NEAR(box.scroll.y, 180, 0.01);
    // Now 360 are left in a view of 300, so the old 180 must shrink to 60.
    last.detach();
    box.set(Property::Height, Length{300, Unit::Px});
    frame();
    EXPECT_EQ(box.scroll.y, 60);
}

TEST_F(Pointing, Typing)
{
    Node& input = add("tab-index: auto", "input");
    input.sink = this;
    // Text typed before the field has the focus is lost. The key f is not reported, since it
    // belongs to the typing, and the line break is dropped from the text.
    EXPECT_EQ(after({TextTyped{"lost"}, KeyPressed{SDLK_TAB}, KeyPressed{SDLK_f}, TextTyped{"für\n dich"}}), "focus change ");
    // Shift and control with the arrow select "dich", which the typed word replaces. Escape is of
    // no use to the field and is reported as a key.
    EXPECT_EQ(after({KeyPressed{SDLK_LEFT, true, true}, TextTyped{"sie"}, KeyPressed{SDLK_ESCAPE}}), "change key ");
    EXPECT_EQ(input.field()->text(), "für sie");
    // The pointer selects "für" by dragging over it.
    after({down(1, 10), PointerMoved{{28, 10}}, up(28, 10), KeyPressed{SDLK_DELETE}});
    EXPECT_EQ(input.field()->text(), " sie");
    after({KeyPressed{SDLK_z, false, true}});
    EXPECT_EQ(input.field()->text(), "für sie");
    after({KeyPressed{SDLK_a, false, true}, KeyPressed{SDLK_x, false, true}, KeyPressed{SDLK_BACKSPACE}});
    EXPECT_EQ(input.field()->text(), "");
}

TEST_F(Pointing, TheClipboardIsServedByTheMainThreadAndGetsNoPassword)
{
    // With the dummy driver the test needs no screen. Both the driver and the hint are undone at
    // the end, so that later tests don't inherit them.
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "dummy", SDL_HINT_OVERRIDE);
    ASSERT_EQ(SDL_VideoInit(nullptr), 0);
    Node& input = add("", "input");
    tree.focus(input);
    for (const char* const text : {"open", "secret"}) {
        after({TextTyped{text}, KeyPressed{SDLK_a, false, true}, KeyPressed{SDLK_c, false, true},
               KeyPressed{SDLK_v, false, true}});
        // Pasting only asks for the clipboard, and nothing arrives before serve() has run.
        EXPECT_FALSE(stage.desktop.take_clipboard());
        stage.desktop.serve();
        EXPECT_EQ(stage.desktop.take_clipboard(), "open");
        // From the second round on the field is a password, so copying "secret" leaves the "open"
        // of the first round in the clipboard.
        input.field()->is_password = true;
    }
    SDL_VideoQuit();
    SDL_ResetHint(SDL_HINT_VIDEODRIVER);
}

TEST_F(Pointing, OnlyAChangeIsPaintedAnew)
{
    Node& box = add("height: 10px; background: #ffffff");
    frame();
    const uint64_t version = list.version;
    // The same height as before is no change, so the list must keep its version.
    box.set(Property::Height, Length{10, Unit::Px});
    frame();
    EXPECT_EQ(list.version, version);
    box.set(Property::BackgroundColor, Color{1, 2, 3, 4});
    frame();
    EXPECT_EQ(list.vertices.at(0).color, (Color{1, 2, 3, 4}));
}
