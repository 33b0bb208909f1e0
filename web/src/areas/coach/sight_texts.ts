export const zh = {
    label: "看对局画面",
    restart: "重新启动",
    toUpdates: "去更新",
    sights: {
        sees: "看得到对局",
        blind: "现在看不到对局",
        waits: "等待对局开始",
        starts: "正在启动",
        notInstalled: "看不到对局：组件未安装",
        signedOut: "登录后可用",
        smooth: "流畅模式下关闭",
        mayhem: "大乱斗中不可用",
        off: "看不到对局：已关闭",
        broken: "看不到对局：无法正常工作",
    },
};
export const en: typeof zh = {
    label: "Sight of the match",
    restart: "Restart",
    toUpdates: "To updates",
    sights: {
        sees: "Sees the match",
        blind: "Can't see the match right now",
        waits: "Waits for a match",
        starts: "Starting",
        notInstalled: "Can't see the match: not installed",
        signedOut: "Works after you sign in",
        smooth: "Off in smooth mode",
        mayhem: "Not in ARAM or Mayhem",
        off: "Doesn't see the match: switched off",
        broken: "Can't see the match: it doesn't work",
    },
};
