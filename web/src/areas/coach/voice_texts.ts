type Named = readonly [name: string, note: string];

export const zh = {
    voice: "教练的声音",
    voices: {
        viviro: ["鸣羽", "温暖"] as Named,
        didi: ["澪", "清亮"] as Named,
        partner: ["伙伴", "平稳"] as Named,
        commander: ["指挥官", "低沉"] as Named,
    },
    hear: "试听",
    heard: "播放中",
    refusals: {
        audio_busy: "教练正在说话，等它说完再试听。",
        player_busy: "现在正忙着对局，等安全了再试听。",
        user_input: "你正在说话，说完再试听。",
        match_context_unavailable: "对局刚开始，稍等一下再试听。",
        runtime_unavailable: "教练没有运行，现在不能试听。",
        sample_expired: "试听中断了，请再试一次。",
        no_voice: "这台电脑没有可用的语音。",
    },
};
export const en: typeof zh = {
    voice: "The coach's voice",
    voices: {
        viviro: ["Viviro", "Warm"],
        didi: ["Didi", "Bright"],
        partner: ["Partner", "Steady"],
        commander: ["Commander", "Deep"],
    },
    hear: "Listen",
    heard: "Playing",
    refusals: {
        audio_busy: "The coach is speaking. Listen once it has finished.",
        player_busy: "You are in the thick of it. Listen once you are safe.",
        user_input: "You are speaking. Listen once you have finished.",
        match_context_unavailable: "The match has only just begun. Try again in a moment.",
        runtime_unavailable: "The coach isn't running, so there is nothing to hear.",
        sample_expired: "It was cut off. Please try again.",
        no_voice: "This computer has no voice for it.",
    },
};
