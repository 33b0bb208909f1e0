export const zh = {
    title: "从回顾里做的提醒",
    waiting: "正在查看上一局…",
    unknown: "登录并打开对局记录后，这里会说明它们有没有响过。",
    notRecorded: "上一局没有录制，所以不知道它们有没有响过。",
    toRecording: "录制设置",
    none: "上一局没有响过从回顾里做的提醒。",
    match: (id: string) => `对局 ${id}`,
    heard: {
        audio: "念出来了",
        sound: "只响了提示音",
        caption_only: "只显示了文字，没有念出来",
        unknown: "触发了，但不知道有没有听到",
    },
    lessons: "对位教学",
    played: (at: string) => `${at} 念过`,
};
export const en: typeof zh = {
    title: "Made from reviews",
    waiting: "Looking at your last match…",
    unknown: "Sign in and let matches be recorded, and you'll see here whether they were heard.",
    notRecorded: "Your last match wasn't recorded, so it isn't known whether they were heard.",
    toRecording: "Recording settings",
    none: "None of them came in your last match.",
    match: (id) => `Match ${id}`,
    heard: {
        audio: "It was spoken.",
        sound: "Only its sound was heard.",
        caption_only: "It was only shown as text, not spoken.",
        unknown: "It came, but it isn't known whether it was heard.",
    },
    lessons: "Lessons",
    played: (at) => `Heard at ${at}`,
};
