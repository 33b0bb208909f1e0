const zh = {
    flash: (champion: string) => `${champion} 闪现`,
    forget: "去掉",
};

const en: typeof zh = {
    flash: (champion: string) => `${champion} Flash`,
    forget: "Remove",
};

export const texts = { zh, en };
