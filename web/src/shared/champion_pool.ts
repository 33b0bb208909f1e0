export const roles = ["TOP", "JUNGLE", "MID", "ADC", "SUPPORT"] as const;
export type Role = (typeof roles)[number];

/** "bp_pool_snapshot", "tarn:bp-pool-state": the champions that the player is ready to play. Without an account only `enabled` is there. */
export interface ChampionPool {
    enabled: boolean;
    /** The one that counts now. */
    role: Role;
    /** He is looking for a match. */
    queue: boolean;
    choices: Role[];
    /** "auto" was worked out from what he plays. */
    roles: Record<Role, { heroes: number[]; source: "user" | "auto" }>;
    /** What the backend would add to the pool, and what it would ban. */
    pool: Suggestion[] | null;
    bans: Suggestion[] | null;
    collapsed: boolean;
    guideSeen: boolean;
    scale: number;
    dragAllowed: boolean;
}
type Suggestion = number | { championId: number };

export const mostHeroes = 5;

export const championsOf = (list: Suggestion[] | null) =>
    (list ?? []).map((each) => (typeof each === "number" ? each : each.championId)).filter((id) => id > 0);

export const roleNames = {
    zh: { TOP: "上单", JUNGLE: "打野", MID: "中单", ADC: "下路", SUPPORT: "辅助" },
    en: { TOP: "Top", JUNGLE: "Jungle", MID: "Mid", ADC: "Bot", SUPPORT: "Support" },
};
