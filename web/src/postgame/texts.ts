export const zh = {
    praise: "做得好",
    issue: "问题在于",
    focus: "下一局",
    review: "看整局复盘",
    signIn: "登录",
    close: "关闭",
    useful: "有用",
    notUseful: "没用",
    thanks: "谢谢，记下了",
    smooth: "这局用了流畅模式，录到的内容较少",
};

export const en: typeof zh = {
    praise: "Went well",
    issue: "What cost you",
    focus: "Next match",
    review: "Whole review",
    signIn: "Sign in",
    close: "Close",
    useful: "Useful",
    notUseful: "Not useful",
    thanks: "Thanks, noted",
    smooth: "Smooth mode was on: less was recorded of this match",
};
