export const zh = { close: "本次选人不再显示" };
export const en: typeof zh = { close: "Close for this draft" };
