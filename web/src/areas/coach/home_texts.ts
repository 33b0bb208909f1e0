export const zh = {
    title: "教练",
    change: "设置",
    speaks: "会出声提醒你",
    signedOut: "不出声：还没有登录",
    off: "不出声：语音提醒已关闭",
    volumeAtZero: "听不到：音量为零",
    noVoice: "不出声：这台电脑没有可用的语音",
    mayhem: "大乱斗里不提醒",
};
export const en: typeof zh = {
    title: "Coach",
    change: "Settings",
    speaks: "Speaks its reminders",
    signedOut: "Silent: nobody is signed in",
    off: "Silent: spoken reminders are off",
    volumeAtZero: "Silent: the volume is at zero",
    noVoice: "Silent: this computer has no voice for it",
    mayhem: "No reminders in ARAM or Mayhem",
};
