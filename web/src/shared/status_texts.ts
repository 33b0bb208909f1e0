export const zh = { go: "时机已到", prepare: "先作准备", danger: "注意危险", stable: "局面平稳", muted: "暂无动作" };
export const en: typeof zh = { go: "Go for it", prepare: "Get ready", danger: "Careful", stable: "All steady", muted: "Nothing to do" };
