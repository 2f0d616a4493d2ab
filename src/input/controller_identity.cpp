#include "input/controller_identity.h"

#include <xxhash.h>

namespace zarninput {

ControllerIdentity get_controller_identity_guid(SDL_GameController* controller)
{
    SDL_Joystick* const joystick = SDL_GameControllerGetJoystick(controller);
    const char* const serial = SDL_JoystickGetSerial(joystick);
    Uint16 vendor, product, version, crc16;
    SDL_GetJoystickGUIDInfo(SDL_JoystickGetGUID(joystick), &vendor, &product, &version, &crc16);
    return {serial ? serial : "", vendor, product, version, crc16};
}

std::uint64_t hash_controller_identity(const ControllerIdentity& identity)
{
    const std::int32_t numbers[] = {identity.vendor, identity.product, identity.version, identity.crc16};
    return XXH3_64bits(numbers, sizeof numbers);
}

bool is_same_kind(const ControllerIdentity& a, const ControllerIdentity& b)
{
    return hash_controller_identity(a) == hash_controller_identity(b);
}

std::string make_controller_profile_id(const ControllerIdentity& identity)
{
    using std::to_string;
    return "SERIAL_" + identity.serial + "_VID_" + to_string(identity.vendor) + "_PID_" + to_string(identity.product) +
           "_VERSION_" + to_string(identity.version) + "_CRC16_" + to_string(identity.crc16);
}

}
