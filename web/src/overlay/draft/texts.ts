import { roleNames } from "../../shared/champion_pool";

export const zh = {
    roles: roleNames.zh,
    role: "位置",
    style: "风格",
    styles: { balanced: "均衡", lane: "重对线", team: "重团队" },
    picks: "建议选择",
    wins: "胜率 {share}",
    against: "对阵{name}",
    bans: "建议禁用",
    expected: "对方可能选择",
    lanes: "对位与胜率",
    plan: "阵容打法",
    nothing: "还没有建议。",
    pending: "正在分析阵容…",
    failed: "暂时无法获取建议，稍后会自动重试。",
};

export const en: typeof zh = {
    roles: roleNames.en,
    role: "Role",
    style: "Style",
    styles: { balanced: "Balanced", lane: "Strong lane", team: "Strong team" },
    picks: "Pick",
    wins: "wins {share}",
    against: "against {name}",
    bans: "Ban",
    expected: "They may pick",
    lanes: "Lanes, and how often yours wins",
    plan: "Your team's plan",
    nothing: "No advice yet.",
    pending: "Working out your draft…",
    failed: "Advice can't be reached right now. It will be tried again soon.",
};
