#include "commands/companion/companion_voice.hpp"
#include <algorithm>

namespace tarnivel::commands {

namespace {

constexpr std::pair<std::string_view, std::string_view> english_texts[] = {
    {voice::no_microphone, "No usable microphone was found."},
    {"无法读取麦克风列表", "Could not read the microphone list."},
    {"麦克风无法开始采集", "The microphone could not start capturing."},
    {"麦克风没有成功开始录音", "The microphone did not start recording."},
    {"麦克风已准备好", "Microphone ready."},
    {"已找到麦克风，首次录音时会确认采集链", "Microphone found. It will be checked on the first recording."},
    {"缺少语音回合标识", "The voice request is missing its ID. Please try again."},
    {"缺少自动听会话标识", "The auto-listen session is missing its ID. Please try again."},
    {"请先准备本地语音组件", "Set up local speech recognition first."},
    {"自动听组件尚未安装", "The auto-listen component is not installed yet."},
    {"自动听组件启动失败", "The auto-listen component could not start."},
    {"自动听组件校验失败", "The auto-listen component failed verification."},
    {"无法读取自动听组件", "Could not read the auto-listen component."},
    {"麦克风已静音，请先开启语音输入", "The microphone is muted. Switch voice input on first."},
    {"安静陪伴时不会录音", "The companion keeps quiet, so it doesn't listen. Let it speak again first."},
    {"安静陪伴时不会自动听", "The companion keeps quiet, so it doesn't listen. Let it speak again first."},
    {"当前陪伴状态暂时不能录音", "The companion can't listen right now."},
    {"当前陪伴状态暂时不能自动听", "The companion can't listen right now."},
};

// Pages have words of their own for these.
bool is_code(std::string_view text) {
    return std::ranges::all_of(text, [](char c) { return c == '_' || (c >= 'a' && c <= 'z'); });
}

std::string_view in_english(std::string_view text) {
    const auto* const found =
        std::ranges::find(english_texts, text, &std::pair<std::string_view, std::string_view>::first);
    return found == std::end(english_texts) ? std::string_view() : found->second;
}

}

std::string voice_preflight_message(std::string_view text, bool is_english) {
    const std::string_view english = is_english ? in_english(text) : "";
    return std::string(english.empty() ? text : english);
}

std::string voice_start_error_message(std::string_view text, bool is_english) {
    if (!is_english || is_code(text)) return std::string(text);
    const std::string_view english = in_english(text);
    return fmt::format("{}: {}", text == voice::no_microphone ? "voice_input_no_device" : "voice_input_error",
                       english.empty() ? "Voice input failed. Please try again." : english);
}

void note_failed_start(const CompanionRecord& record, const std::string& error, std::string_view missing_reason,
                       std::string_view failed_reason) {
    if (error == voice::no_microphone)
        record.change(missing_reason,
                      [&](AudioIngress& audio, auto why) { audio.observe_microphones(false, error, why); });
    else
        record.change(failed_reason, [&](AudioIngress& audio, auto why) { audio.mark_capture_failed(error, why); });
}

}
