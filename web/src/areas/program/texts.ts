export const zh = {
    language: "语言",
    scale: "界面大小",
    scaleFitted: (percent: number) => `屏幕放不下，现在显示为 ${percent}%`,
    startup: "开机时启动",
    windows: "悬浮窗归位",
    windowsNote: "悬浮窗和面板回到最初的位置和大小，隐藏的仍然隐藏",
    putBack: "归位",
    windowsAreBack: "已经归位",
    version: "版本",
};
export const en: typeof zh = {
    language: "Language",
    scale: "Interface size",
    scaleFitted: (percent) => `Shown at ${percent}% to fit this screen`,
    startup: "Start when you sign in",
    windows: "Put windows back",
    windowsNote: "Overlays get their first places and sizes again. Hidden ones stay hidden.",
    putBack: "Put back",
    windowsAreBack: "Everything is back in its place",
    version: "Version",
};
