#include "app/graphics_settings.h"

#include "os/renderer_context.h"
#include "settings/settings.h"

namespace dravik {

static void fill_graphics_config()
{
    const auto choice = [](const char* id) { return std::get<u32>(graphics_config().get_option_value(id)); };
    miravon::renderer::set_graphics_config({
        .developer_mode = std::get<bool>(graphics_config().get_option_value("developer_mode")),
        .res_option = choice("res_option"),
        .wm_option = choice("wm_option"),
        .hr_option = choice("hr_option"),
        .api_option = choice("api_option"),
        .ar_option = choice("ar_option"),
        .msaa_option = choice("msaa_option"),
        .rr_option = choice("rr_option"),
        .hpfb_option = choice("hpfb_option"),
        .rr_manual_value = s32(std::get<f64>(graphics_config().get_option_value("rr_manual_value"))),
        .ds_option = choice("ds_option"),
    });
}

void send_graphics_settings(const std::function<void()>& changed)
{
    graphics_config().applied_callback = [changed] {
        fill_graphics_config();
        changed();
    };
}

}
