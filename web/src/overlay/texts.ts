// A status is worded in Chinese only. In English its colour has to say what it is about.
const zh = {
    status: { go: "时机已到", prepare: "先作准备", danger: "注意危险", stable: "局面平稳", muted: "暂无动作" },
    flash: (champion: string) => `${champion} 闪现`,
    forget: "去掉",
};

const en: typeof zh = {
    status: { go: "Go for it", prepare: "Get ready", danger: "Careful", stable: "All steady", muted: "Nothing to do" },
    flash: (champion: string) => `${champion} Flash`,
    forget: "Remove",
};

export const texts = { zh, en };
