export const zh = {
    absence: { generating: "正在制定本局打法", unavailable: "暂时没有本局打法" } as Record<string, string>,
};
export const en: typeof zh = {
    absence: { generating: "Making a plan for this match", unavailable: "No plan for this match yet" },
};
