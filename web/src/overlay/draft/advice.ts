import type { Role } from "../../shared/champion_pool";

type Hero = string | { key?: string; name_cn?: string };
interface Ranked {
    hero?: Hero;
    wr?: number | string | null;
    matchup_enemy_key?: string;
}
interface Lane {
    role?: string;
    my_hero?: Hero;
    my_key?: string;
    enemy_hero?: Hero;
    enemy_key?: string;
    matchup_wr?: number | string | null;
}

/** "tarn:algo-result": what the backend makes of the draft. Null before it has been asked. */
export interface AlgoResult {
    error?: boolean;
    reason?: string;
    _role?: string;
    stylePreference?: string;
    top_picks?: Ranked[] | null;
    selected_pick?: { scoring_status?: string } | null;
    meta?: { candidate_status?: string } | null;
    draft_decision?: { recommended_bans?: Ranked[]; likely_enemy_picks?: Ranked[] } | null;
    match_forecast?: { lanes?: Record<string, Lane> | Lane[] | null } | null;
    team_strategy?: { lineup_coach?: { headline?: string; one_sentence?: string } | null; win_condition?: string } | null;
}

export interface Champion {
    key: string;
    name?: string;
}

/** As the backend has it, a share or a percentage; now always a share. */
export const shareOf = (rate: unknown) => {
    const value = typeof rate === "string" && rate.trim() ? Number(rate) : rate;
    if (typeof value !== "number" || !(value >= 0 && value <= 100)) return undefined;
    return value > 1 ? value / 100 : value;
};

const championOf = (hero?: Hero, key?: string): Champion | undefined => {
    const known = typeof hero === "object" && hero ? hero : { key: hero };
    const found = key || known.key || known.name_cn;
    return found && found !== "None" ? { key: found, name: known.name_cn } : undefined;
};

const championsOf = (list: Ranked[] | undefined) =>
    (Array.isArray(list) ? list : []).flatMap(({ hero }) => championOf(hero) ?? []).slice(0, 3);

const order = ["TOP", "JUNGLE", "MID", "ADC", "SUPPORT"];

/** Who meets whom, from the top lane down. */
export const lanesOf = (lanes: Record<string, Lane> | Lane[]) =>
    Object.entries(lanes)
        .map(([name, lane]) => ({
            role: (lane?.role ?? name).toUpperCase() as Role,
            ally: championOf(lane?.my_hero, lane?.my_key),
            enemy: championOf(lane?.enemy_hero, lane?.enemy_key),
            share: shareOf(lane?.matchup_wr),
        }))
        .filter(({ role, ally, enemy, share }) => order.includes(role) && (ally || enemy || share !== undefined))
        .sort((one, other) => order.indexOf(one.role) - order.indexOf(other.role));

/** What of a result the player is told. */
export const adviceOf = (result: AlgoResult) => {
    const { top_picks: picks, draft_decision: decision, team_strategy: strategy } = result;
    const coach = strategy?.lineup_coach;
    return {
        picks: (Array.isArray(picks) ? picks : []).slice(0, 3).flatMap(({ hero, wr, matchup_enemy_key: enemy }) => {
            const champion = championOf(hero);
            return champion ? [{ champion, share: shareOf(wr), against: championOf(enemy) }] : [];
        }),
        bans: championsOf(decision?.recommended_bans),
        expected: championsOf(decision?.likely_enemy_picks),
        lanes: lanesOf(result.match_forecast?.lanes ?? {}),
        plan: [coach?.headline, coach?.one_sentence, strategy?.win_condition].find((text) => text?.trim()),
    };
};

export const stateOf = (result: AlgoResult | null): "nothing" | "failed" | "pending" | "ready" | "notOffered" => {
    if (!result) return "nothing";
    if (result.error) return result.reason === "not_offered" ? "notOffered" : "failed";
    const { picks, bans, expected, lanes, plan } = adviceOf(result);
    if (picks.length || bans.length || expected.length || lanes.length || plan) return "ready";
    return [result.selected_pick?.scoring_status, result.meta?.candidate_status].includes("pending") ? "pending" : "nothing";
};

/** What is shown of a result. The main overlay passes it on to the panels that stand alone. */
export const newsOf = (result: AlgoResult | null) => ({ state: stateOf(result), ...adviceOf(result ?? {}) });
export type News = ReturnType<typeof newsOf>;
