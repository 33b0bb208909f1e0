export const zh = {
    debugMode: "调试模式",
    debugModeNote: "打开后才能使用下面的工具",
    capture: "记录客户端数据",
    captureNote: "把 League 客户端的消息写进日志文件夹，会占用较多空间",
    diagnostics: "运行状态",
    diagnosticsNote: "复制后可以贴进问题报告",
    copy: "复制",
    copied: "已复制",
    errors: { not_copied: "没能复制，请再试一次。" },
};
export const en: typeof zh = {
    debugMode: "Debug mode",
    debugModeNote: "Unlocks the tools below",
    capture: "Record client data",
    captureNote: "Writes what the League client says to the log folder. Needs much space.",
    diagnostics: "State of the program",
    diagnosticsNote: "To paste into a problem report",
    copy: "Copy",
    copied: "Copied",
    errors: { not_copied: "Couldn't copy. Please try again." },
};
