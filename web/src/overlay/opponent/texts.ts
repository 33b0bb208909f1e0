export const zh = {
    against: (champion: string) => `对位 ${champion}`,
    starter: "常见出门装",
    level: (level: number) => `${level} 级`,
    points: (count: number, slot?: string | null) => `${count} 个技能点未加${slot ? `：${slot}` : ""}`,
};
export const en: typeof zh = {
    against: (champion) => `Against ${champion}`,
    starter: "Usual first items",
    level: (level) => `level ${level}`,
    points: (count, slot) => `${count} skill point${count > 1 ? "s" : ""} left${slot ? `: ${slot}` : ""}`,
};
