// The root element of a context. It fills the window, moves the focus with the arrow keys, and remembers where that was.
#pragma once

#include "ui/elements/element.h"

#include <atomic>

namespace zarnui {

class Document : public Element {
public:
    explicit Document(ResourceId id);

    std::atomic<Element*> last_focused_element = nullptr, autofocus_element = nullptr;
    Element* hovered_element = nullptr;  // the last that was hovered and could take the focus

    Element* first_tab_stop() const;
    void blur();
    void set_key_receiver(Element* element);  // of the keys that come while nothing has the focus

    // Takes the focus from what the pointer has left, or to what it is on: else two things would look chosen.
    void follow_pointer(bool keeps_focus);

    // For a context that is hidden: nothing is hovered, pressed or focused any more.
    void let_go();

    void capture_focus();  // at once, since the next key of the same frame may leave the context
    void set_hovered_element(Element* element);
    void forget_element(Element* element);

protected:
    bool handle_navigation(NavDirection direction) override;
};

}
