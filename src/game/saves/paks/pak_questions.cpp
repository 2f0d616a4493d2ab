/*
 * Translates result codes into reports and puts questions to the player through the registered
 * routine. That routine runs without the paks' lock, so what a caller read before a question may
 * no longer hold after it.
 */
#include "game/saves/paks/pak_questions.h"

#include "game/core/devices/rumble.h"

namespace game {

const Live<Ptr<ShowPakMessage>> pak_message_routine{0x80144008};

GAME_ROUTINE(0x800A44D0, void, set_pak_message_routine)(Ptr<ShowPakMessage> show) { pak_message_routine = show; }

GAME_ROUTINE(0x800A1E94, PakReport, map_pfs_error)(u32 result)
{
    using enum PakReport;
    // Indexed by the result code, so the order of the entries is fixed; a code of 12 or above
    // becomes Failed.
    constexpr PakReport reports[] = {None,    NoPak,   OtherPak, Unusable,   Unreadable, BadNote,
                                     BadData, PakFull, PakFull,  NoteExists, Damaged,    Damaged};
    return result < std::size(reports) ? reports[result] : Failed;
}

PakAnswer ask_player(s32 port, PakReport kind, Ptr<MessageCheck> check, s32 pages)
{
    const Local<u8> answers(2);
    const Ptr<ShowPakMessage> show = pak_message_routine;
    // Messages can nest, so the outer one's port is put back instead of no_message_port.
    const s8 outer_port = pak_message_port;
    pak_mutex_unlock();
    pak_message_port = port;
    show(port, kind, pages, 0, answers, answers + 1, check);
    pak_message_port = outer_port;
    pak_mutex_lock();
    return {answers[0], answers[1]};
}

}
