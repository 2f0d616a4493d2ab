// Points, lines, triangles and words that developers put into the game's scene while the inspector's windows are built. They are
// drawn behind these windows, whatever stands before them in the scene.
#pragma once

#include "renderer/match/vectors.h"

#include <span>
#include <string>
#include <vector>

namespace Vantor {

class Debug3D {
public:
    enum Primitive : u32 { Triangles, Lines, Points };
    static constexpr std::size_t cornersOf(Primitive primitive) { return 3 - primitive; }
    struct Vertex {
        Float3 position;
        f32 size;   // of a point and a line, in pixels
        u32 color;  // as RGBA8
    };
    struct Text {
        Vertex place;
        std::string words;
    };

    // What holds for all that is added next. The first value stays.
    template <class T> class Stack {
        std::vector<T> values;

    public:
        explicit Stack(T first) : values{first} {}
        void push(T value) { values.push_back(value); }
        void pop()
        {
            if (values.size() > 1) values.pop_back();
        }
        T top() const { return values.back(); }
    };
    Stack<u32> colors{0xFFFFFFFF};
    Stack<f32> alphas{1}, sizes{1};
    Stack<bool> sorting{false};  // whether the farthest is drawn first
    Stack<Matrix> matrices{identity};
    Stack<u32> ids{2166136261};  // what can be taken hold of

    // The layers that were named first are drawn first.
    void pushLayerId(u32 id);
    void popLayerId();

    void add(Primitive primitive, std::span<const Float3> corners);  // of one or several
    void write(const Float3& place, std::string words);

    // Who looks at the scene. It holds from the next frame on.
    struct View {
        Float3 origin{}, direction{};

        // Outside of a plane, x, y, z and 1 times its numbers is negative. What has all corners there isn't drawn.
        static constexpr Float4 no_plane{INFINITY, INFINITY, INFINITY, INFINITY};
        std::array<Float4, 6> planes{no_plane, no_plane, no_plane, no_plane, no_plane, no_plane};
        bool excludesFirstPlane = false;
    } view;

    // Which actions have their keys down. Each counts once, in the frame that begins next.
    enum Action { Select, ChangeSpace, SecondMode, ThirdMode, FirstMode };
    std::array<bool, 5> keys{};

    // How things are taken hold of, as the keys choose it.
    struct Manipulation {
        u32 mode = 0;
        bool isLocal = false;  // along the thing's own axes, not the world's
        struct Interaction {
            std::array<u64, 2> ids{};
            f32 depth = std::numeric_limits<f32>::max();
        } interaction;
        f32 height = 64, thickness = 5;  // of its handles, in pixels
    } manipulation;

    // What the frame comes to, in the order in which it is drawn. It holds until the next frame begins.
    struct DrawList {
        u32 layerId;
        Primitive primitive;
        std::span<const Vertex> vertices;
    };
    struct TextDrawList {
        u32 layerId;
        std::span<const Text> texts;
    };
    std::vector<DrawList> drawLists;
    std::vector<TextDrawList> textDrawLists;

    Debug3D() { pushLayerId(0); }
    void beginFrame();
    void endFrame();
    void sort();  // what is sorted. Done at the frame's end, unless somebody wants it before what isn't.

private:
    struct Layer {
        u32 id;
        std::array<std::vector<Vertex>, 3> unsorted, sorted;  // by their primitive
        std::vector<Text> texts;
    };
    struct Key {
        f32 distance;
        std::size_t first;  // of the primitive's vertices
    };

    Vertex makeVertex(const Float3& position) const;
    bool isVisible(std::span<const Vertex> corners) const;
    void chooseManipulation();
    void sortPrimitives(std::vector<Vertex>& vertices, std::size_t corners, std::vector<Key>& order) const;
    void mergeLists(const Layer& layer);

    std::vector<Layer> layers;
    std::vector<std::size_t> currentLayers;  // of those that are pushed
    std::vector<Float4> frustum;
    std::array<bool, 5> lastKeys{};
    std::array<std::vector<Key>, 3> orders;  // of the layer that is sorted
    bool isSorted = false, hasEnded = false;
};

}
