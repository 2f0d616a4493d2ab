// The root element of a context. It fills the window, moves the focus with the arrow keys, and remembers where that was.
#pragma once

#include "ui/elements/element.h"

#include <atomic>

namespace zarnui {

class Document : public Element {
public:
    explicit Document(ResourceId id);

    std::atomic<Element*> last_focused_element = nullptr, autofocus_element = nullptr;

    Element* first_tab_stop() const;
    Element* pointed_element() const;  // which lights up under the pointer
    void blur();
    void set_key_receiver(Element* element);  // of the keys that come while nothing has the focus

    // Lets go of the focus when the pointer has come to something else, or two things would look chosen. One that keeps a focus
    // gives it to what the pointer is on, and otherwise to where it began.
    void follow_pointer(bool keeps_focus);

    // For a context that is hidden: nothing is hovered, pressed or focused any more.
    void let_go();

    void capture_focus();  // at once, since the next key of the same frame may leave the context
    void forget_element(Element* element);

protected:
    bool handle_navigation(NavDirection direction) override;
};

}
