export const zh = {
    matchAt: (time: string) => `${time} 开始的对局`,
    match: "对局",
    limited: "这里只显示最近录制的对局。",
    none: "还没有录制过对局。录制开启时，每局结束后都能在这里回看。",
    settings: "录制设置",
    needsClient: "录制属于你的英雄联盟账号。打开英雄联盟客户端，就能看到它们。",
    needsSignIn: "录制属于你的英雄联盟账号。登录 Tarnivel，再打开英雄联盟客户端，就能看到它们。",
    errors: { history_unavailable: "录制的对局没能读取，请再试一次。", history_main_window_only: "录制的对局没能读取，请再试一次。" },
};
export const en: typeof zh = {
    matchAt: (time) => `Match at ${time}`,
    match: "Match",
    limited: "Only the latest recordings are listed.",
    none: "No match was recorded yet. While recording is on, each match can be seen again here once it is over.",
    settings: "Recording settings",
    needsClient: "Recordings belong to your League account. Open the League client to see them.",
    needsSignIn:
        "Recordings belong to your League account. Sign in to Tarnivel and open the League client to see them.",
    errors: {
        history_unavailable: "Your recordings couldn't be read. Please try again.",
        history_main_window_only: "Your recordings couldn't be read. Please try again.",
    },
};
