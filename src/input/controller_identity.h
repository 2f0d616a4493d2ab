// How a controller is recognised when it comes back, also in a later run.
#pragma once

#include <cstdint>
#include <string>

#include <SDL.h>

namespace zarninput {

struct ControllerIdentity {
    std::string serial;  // often empty
    std::int32_t vendor = 0, product = 0, version = 0, crc16 = 0;
};

ControllerIdentity get_controller_identity_guid(SDL_GameController* controller);

// The same for all controllers of a kind: the serial doesn't count.
std::uint64_t hash_controller_identity(const ControllerIdentity& identity);
bool is_same_kind(const ControllerIdentity& a, const ControllerIdentity& b);

// The key of the profile that the first controller of a kind gets.
std::string make_controller_profile_id(const ControllerIdentity& identity);

}
