const zh = {
    flash: "闪现",
    forget: "去掉",
    objectives: { dragon: "小龙", elder: "远古巨龙", baron: "大龙", herald: "先锋", voidgrubs: "虚空巢虫" },
    grip: "按住这里拖动面板；按住鼠标中键再滚动滚轮可以调整大小",
    helped: (tip: string) => `“${tip.replace(/[。.！!]$/, "")}”，这条有用吗？`,
    opinions: { helpful: "有用", outdated: "说晚了", disruptive: "打扰我了", wrong_advice: "说错了" },
    back: (time: string) => `约${time.includes(":") ? time : `${time}秒`}回线`,
};

const en: typeof zh = {
    flash: "Flash",
    forget: "Remove",
    objectives: { dragon: "Dragon", elder: "Elder Dragon", baron: "Baron", herald: "Herald", voidgrubs: "Voidgrubs" },
    grip: "Drag this to move the panel. To resize it, hold the middle button and turn the wheel.",
    helped: (tip: string) => `“${tip.replace(/[.!]$/, "")}”: did this help?`,
    opinions: { helpful: "It helped", outdated: "Too late", disruptive: "In my way", wrong_advice: "Wrong" },
    back: (time: string) => `back ~${time.includes(":") ? time : `${time} s`}`,
};

export const texts = { zh, en };
