/*
 * Stretches distances when a scene begins, and when it ends restores them and files notes for the
 * renderer under the address of its display list. The thread that hands over the list takes them
 * out again, with a mutex between the two.
 */
#include "enhancements/scenes.h"

#include "enhancements/hires/images.h"
#include "enhancements/scenery.h"
#include "enhancements/wide_windows.h"
#include "game/core/display_list.h"
#include "game/hooks.h"

#include <map>
#include <mutex>

namespace dravik {

using namespace game;
using Vantor::FrameNotes;

// By the lists' addresses: a frame is drawn while the game writes the next one.
static std::mutex notes_mutex;
static std::map<u32, FrameNotes> notes_of_lists;

static FrameNotes describe_frame()
{
    FrameNotes notes;
    describe_sides(notes);
    notes.lastPixels = pixels_of_late_arrows();
    notes.wantedImages = find_hires_images();
    return notes;
}

static void around_scene(bool begins)
{
    if (begins) return stretch_distances();
    restore_distances();
    const std::lock_guard lock(notes_mutex);
    // Replaces notes left under the same address by a list that nobody took.
    notes_of_lists[scene_list_start().address] = describe_frame();
}

void follow_scenes()
{
    scene_hook = around_scene;
    cull_as_chosen();
    place_icons_beside_labels();
}

FrameNotes take_frame_notes(Ptr<void> list)
{
    const std::lock_guard lock(notes_mutex);
    // Extracting removes the entry, so a second call for the list gets empty notes.
    const auto taken = notes_of_lists.extract(list.address);
    return taken ? taken.mapped() : FrameNotes();
}

}
