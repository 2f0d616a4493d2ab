#include "app/host/pc_host.h"

#include "app/host/virtual_pads.h"
#include "settings/settings.h"
#include "tests/audio/tasks.h"
#include "tests/folder.h"
#include "tests/host.h"

#include <cmath>
#include <filesystem>
#include <fstream>

using namespace dravik;
using namespace std::chrono_literals;

namespace {

// Draws nothing.
struct BlindHost : PcHost {
    FakeHost fake;

    using PcHost::PcHost;
    std::unique_ptr<miravon::renderer::RendererContext> create_render_context() override
    {
        return fake.create_render_context();
    }
};

// What SDL would send to the speakers, left and right.
std::vector<f32> read_samples(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    std::vector<f32> samples(std::filesystem::file_size(path) / sizeof(f32));
    file.read(reinterpret_cast<char*>(samples.data()), std::streamsize(samples.size() * sizeof(f32)));
    return samples;
}

}

TEST(SoundOutput, OpensALostDeviceAgain)
{
    constexpr SDL_AudioDeviceID first_device = 2;  // as SDL counts them
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    SoundOutput sound({});
    ASSERT_TRUE(sound.open());
    SDL_CloseAudioDevice(first_device);
    sound.reopen_lost_device();
    EXPECT_EQ(SDL_GetAudioDeviceStatus(first_device), SDL_AUDIO_PLAYING);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

TEST_F(System, PlaysATone)
{
    const TestFolder folder;
    const std::string path = folder.path / "tone";
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", path.c_str(), 1);
    main_volume = 100;
    orvane_mix_high_quality = true;
    const base::Path dump = folder.path / "dump";
    const RunSettings settings = read_command_line({"--dump-audio", dump});
    BlindHost host(settings);
    ASSERT_TRUE(host.sound.open());
    ASSERT_TRUE(miravon::start_devices(host));

    // A second of 1 kHz on the left side, mixed in high quality.
    miravon::osAiSetFrequency(game_rate);
    record_tone(1000, game_rate + 512);
    for (u32 i = 0; i < game_rate / frame_samples; ++i) {
        add_voice(new_frame(), position_after(i, orvane::pitch_one));
        miravon::OSTask task{};
        task.type = miravon::audio_task;
        task.data = frames;
        task.data_size = 1;
        ASSERT_TRUE(host.run_task(task));
        miravon::osAiSetNextBuffer(output, 4 * frame_samples);
        while (host.get_frames_remaining() > 2 * frame_samples) std::this_thread::sleep_for(1ms);
    }
    EXPECT_FALSE(host.run_task({}));
    EXPECT_LE(host.get_frames_remaining(), game_rate) << "they count at the game's rate";
    testing::internal::CaptureStderr();
    host.sound.print_report();
    EXPECT_EQ(testing::internal::GetCapturedStderr().find(", 0 found it empty"), std::string::npos) << "as it was at first";
    while (host.get_frames_remaining() > 0) std::this_thread::sleep_for(10ms);
    miravon::stop_devices();
    SDL_QuitSubSystem(SDL_INIT_AUDIO);

    const std::vector<f32> played = read_samples(path);
    s32 rises = 0;
    f32 loudest = 0, right = 0;
    for (std::size_t i = 2; i + 1 < played.size(); i += 2) {
        rises += played[i - 2] <= 0.05 && played[i] > 0.05;
        loudest = std::max(loudest, played[i]);
        right = std::max(right, std::abs(played[i + 1]));
    }
    EXPECT_NEAR(rises, 975, 30);  // the last moments still wait
    EXPECT_NEAR(loudest, 0.5 * 8000 / 32768, 0.005);
    EXPECT_EQ(right, 0);
    EXPECT_NEAR(f64(read_samples(dump).size()), 2 * 2 * game_rate, 1000);
}

TEST_F(System, ReadsVirtualPadsLikeOthers)
{
    const TestFolder folder;
    const std::string path = folder.path / "pad";
    std::ofstream(path) << "0 41 0.5 1\n";  // A and Start
    background_input = true;
    rumble_strength = 100;
    RunSettings settings;
    settings.pads.emplace_back().load("--pad", path);
    settings.pads.push_back(settings.pads.front());
    settings.player_limit = 1;
    settings.diagnostics.probes = true;  // they tell when one rumbles
    PcHost host(settings);
    ASSERT_EQ(SDL_Init(SDL_INIT_GAMECONTROLLER), 0);
    SDL_FlushEvent(SDL_CONTROLLERDEVICEADDED);  // the engineer's own are left alone
    attach_virtual_pads(settings, host.clock);

    host.get_input(0);  // starts the clock
    host.input.finish_events();
    for (int i = 0; i < 3; ++i)
        for (SDL_Event event; SDL_PollEvent(&event);) host.input.handle_event(event);
    host.poll_input();
    for (const s32 port : {0, 1}) {
        const auto input = host.get_input(port);
        EXPECT_EQ(input->buttons, 0x9000);
        EXPECT_NEAR(input->stick_x, 0.5, 0.01);
        EXPECT_NEAR(input->stick_y, 1, 0.01);
    }
    EXPECT_EQ(host.get_input(2)->buttons, 0);

    testing::internal::CaptureStderr();
    host.set_rumble(0, true);
    host.input.update_rumble();
    host.input.finish_events();
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr(": first rumble"));
    SDL_Quit();
}

TEST_F(System, GivesPortsToPlayersAndToTheScript)
{
    const TestFolder folder;
    std::ofstream(folder.path / "script") << "0 14000\n";  // B and Rewind
    const struct {
        s32 player_limit;
        bool has_script;
        std::vector<u16> buttons;
    } cases[] = {{0, false, {0x8000, 0, 0}},
                 {2, false, {0x8000, 0x8000, 0}},
                 {-1, true, {0x4000, 0, 0}},
                 {2, true, {0x4000, 0x4000, 0}}};
    for (const auto& run : cases) {
        RunSettings settings;
        settings.player_limit = run.player_limit;
        if (run.has_script) settings.input.load("--input", folder.path / "script");
        PcHost host(settings);
        SDL_Event space{SDL_KEYDOWN};
        space.key.keysym.scancode = SDL_SCANCODE_SPACE;
        host.input.handle_event(space);
        host.poll_input();
        EXPECT_EQ((std::vector{host.get_input(0)->buttons, host.get_input(1)->buttons, host.get_input(2)->buttons}),
                  run.buttons);
        EXPECT_EQ(host.is_rewind_held(), run.has_script);
    }
}
