export const zh = {
    language: "语言",
    scale: "界面大小",
    scaleFitted: (percent: number) => `屏幕放不下，现在显示为 ${percent}%`,
    startup: "开机时启动",
    version: "版本",
};
export const en: typeof zh = {
    language: "Language",
    scale: "Interface size",
    scaleFitted: (percent) => `Shown at ${percent}% to fit this screen`,
    startup: "Start when you sign in",
    version: "Version",
};
