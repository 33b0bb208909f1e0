import kinds from "reminder-conditions";
import type { Condition } from "./reminder_library";

// What a reminder can wait for, as sentences: each form of a condition has one in `condition_texts.ts`, with a slot in
// braces for everything that the player can choose.

export const groups = ["time", "own", "players", "objectives", "lineup", "calls", "map"] as const;
export type Group = (typeof groups)[number];

interface Form {
    group: Group;
    /** When it isn't the form's own name. */
    kind?: string;
    /** Which conditions of its kind it speaks of: of several forms, the first that fits. */
    fits?: (condition: Condition) => boolean;
    /** What differs from the catalogue's first values. */
    first?: object;
    /** What a slot offers, where that isn't all that it has words for. */
    options?: Partial<Record<string, readonly string[]>>;
    /** The program can't tell it yet, so no new condition is made of it. */
    waits?: true;
    /** It only comes with reminders that were made elsewhere. */
    foreign?: true;
}

const has = (field: string) => (condition: Condition) => condition[field] !== undefined;
const is = (field: string, ...values: unknown[]) => (condition: Condition) => values.includes(condition[field]);

const lanes = ["TOP", "JUNGLE", "MID", "ADC", "SUPPORT"];
const laners = (team: string) => lanes.map((lane) => `${team} ${lane}`);
const everybody = ["my self", "enemy self", "my any", "enemy any", ...laners("my"), ...laners("enemy")];
const notTheOpponent = everybody.filter((who) => who !== "enemy self");
const enemies = everybody.filter((who) => who.startsWith("enemy"));
const oneOfTeams = ["enemy self", "my any", "enemy any"];
const oneInRole = { who: [...laners("my"), ...laners("enemy")] };
const ofTeam = (field: string) => (condition: Condition) => has(field)(condition) && condition.position === "any";
const some = ["gte", "lte"];

export const forms: Record<string, Form> = {
    at_time: { group: "time" },
    before_time: { group: "time" },
    interval: { group: "time" },
    opening_once: { group: "time" },
    cannon_wave: { group: "time" },
    game_phase: { group: "time" },

    gold: { group: "own", kind: "stat", fits: is("metric", "gold"), first: { metric: "gold", value: 1300 }, options: { compare: some } },
    lane_return: {
        group: "players",
        kind: "stat",
        fits: is("metric", "lane_return"),
        first: { metric: "lane_return", team: "enemy", compare: "lte", value: 10 },
        options: { who: everybody.filter((who) => !who.endsWith("any")), compare: some },
    },
    stat: { group: "own", options: { metric: ["level", "creepScore", "kills", "deaths", "assists", "kda"], compare: some } },
    self_vitals: { group: "own" },
    item_category: { group: "players", kind: "item", fits: has("category") },
    item: { group: "players" },
    self_carry: { group: "own" },
    opp_new_items: { group: "own" },
    duel_odds: { group: "own" },

    death: { group: "players" },
    respawn: { group: "players" },
    life_state: { group: "players", options: { who: notTheOpponent } },
    respawn_within: { group: "players", fits: (c) => c.position === "any" && !c.championKey, options: { who: ["my any", "enemy any"] } },
    role_respawn: {
        group: "players",
        kind: "respawn_within",
        first: { position: "JUNGLE" },
        options: { who: notTheOpponent.filter((who) => !who.endsWith("any")) },
    },
    alive_advantage: { group: "players" },
    alive_diff: { group: "players", options: { lead: ["ahead", "behind"] } },
    alive_lead_ending: { group: "players" },
    team_diff: { group: "players", first: { compare: "gte", value: 10 }, options: { lead: ["ahead", "behind", "apart"] } },
    feat: {
        group: "players",
        kind: "event",
        fits: is("event", "ChampionKill", "FirstBlood", "Multikill"),
        first: { event: "ChampionKill" },
        options: { event: ["ChampionKill", "FirstBlood", "Multikill"] },
    },
    ally_ganked: { group: "players" },

    objective_spawn: { group: "objectives" },
    objective_up: { group: "objectives", kind: "objective_state", fits: is("state", "up") },
    objective_soon: { group: "objectives", kind: "objective_state", foreign: true },
    structure_event: {
        group: "objectives",
        kind: "event",
        fits: is("event", "TurretKilled", "InhibKilled"),
        first: { event: "TurretKilled" },
        options: { event: ["TurretKilled", "InhibKilled"] },
    },
    resource_kill: {
        group: "objectives",
        kind: "event",
        options: { event: ["DragonKill", "HordeKill", "HeraldKill", "BaronKill", "Ace"] },
    },
    recent_structure_kill: { group: "objectives" },
    inhibitor_open: {
        group: "objectives",
        kind: "structure_state",
        fits: is("metric", "inhib_open"),
        first: { metric: "inhib_open" },
    },
    structure_state: { group: "objectives", options: { compare: some } },
    stakes: { group: "objectives" },

    roster: { group: "lineup", fits: has("championKey") },
    fast_arrival: { group: "lineup", kind: "roster", fits: has("category"), options: { category: ["fast_arrival"] } },
    teleport: { group: "lineup", kind: "roster", fits: has("summoner"), options: { who: oneOfTeams } },
    opponent_keystone: { group: "lineup", kind: "roster", fits: has("keystone"), options: { who: oneOfTeams }, foreign: true },
    lineup_tag: { group: "lineup", kind: "roster", fits: ofTeam("tag"), options: { compare: some } },
    role_tag: { group: "lineup", kind: "roster", fits: has("tag"), options: oneInRole, foreign: true },
    lineup_phase: { group: "lineup", kind: "roster", fits: ofTeam("phase"), options: { compare: some } },
    lineup_jungler: { group: "lineup", kind: "roster", fits: has("phase"), options: oneInRole },
    lineup_damage: { group: "lineup", kind: "roster", fits: has("damage") },
    lineup_range: { group: "lineup", kind: "roster", fits: ofTeam("range"), foreign: true },
    role_range: { group: "lineup", kind: "roster", fits: has("range"), options: oneInRole, foreign: true },

    jungle_call: { group: "calls" },
    resource_call: { group: "calls", waits: true },
    flash_down: { group: "calls", options: { who: enemies } },

    self_travel: { group: "map" },
    self_arrive_before_spawn: { group: "map" },
    self_area: { group: "map" },
    self_left_home: { group: "map" },
    base_area: { group: "map" },
    near_enemy_structure: { group: "map" },
    nearby_count: { group: "map" },
    local_count: { group: "map" },
    local_fight_odds: { group: "map" },
    lane_wave: { group: "map" },
    wave_moving: { group: "map" },
    lane_over_river: { group: "map" },
    ally_area: { group: "map" },
    ally_home: { group: "map", kind: "ally_lane_state", fits: is("metric", "home") },
    ally_lane_state: { group: "map", first: { metric: "health", value: 40 }, options: { metric: ["health", "resource"] } },
    objective_reach: { group: "map" },
    enemy_roam: { group: "map", kind: "enemy_role_unseen", fits: is("mode", "roam"), foreign: true },
    enemy_role_unseen: { group: "map" },
    enemy_unseen_count: { group: "map", options: { compare: some } },
    enemy_sighted_area: { group: "map", options: { compare: some } },
    enemy_vitals: { group: "map" },
    enemy_jungler_seen: { group: "map" },
    enemy_jungler_reach: { group: "map" },
    enemy_jungler_unseen: { group: "map" },
};

export const kindOf = (form: string) => forms[form]!.kind ?? form;

/** The form that speaks of a condition; none for one that a newer program made. */
export const formOf = (condition: Condition) =>
    Object.keys(forms).find((form) => kindOf(form) === condition.kind && (forms[form]!.fits?.(condition) ?? true));

const isOffered = ({ waits, foreign }: Form) => !waits && !foreign;

/** What a new condition can be, by group. */
export const offered = (group: Group) => Object.keys(forms).filter((form) => forms[form]!.group === group && isOffered(forms[form]!));

export const firstOf = (form: string): Condition => {
    const kind = kindOf(form);
    const { editor = {}, numbers } = kinds[kind] ?? {};
    const usual = editor[form] ?? editor[kind] ?? Object.values(editor)[0] ?? {};
    const fields = Object.entries({ ...usual, ...forms[form]!.first });
    return { kind, ...Object.fromEntries(fields.map(([name, value]) => [name, value === "$default" ? numbers![name]!.default : value])) };
};

/** What the player can choose in a sentence, and how a condition holds it. */
interface Slot {
    /** Where the condition holds it, when the slot has another name. */
    field?: string;
    read: (condition: Condition) => string | undefined;
    write: (condition: Condition, value: string) => Condition;
}

const field = (name: string): Slot => ({
    field: name,
    read: (condition) => (condition[name] === undefined ? undefined : String(condition[name])),
    write: (condition, value) => ({ ...condition, [name]: value }),
});

/** One that is left out for "any". */
const optional = (name: string): Slot => ({
    read: (condition) => String(condition[name] ?? "any"),
    write: ({ [name]: _, ...condition }, value) => (value === "any" ? condition : { ...condition, [name]: value }) as Condition,
});

const flag = (name: string): Slot => ({
    read: (condition) => String(condition[name]),
    write: (condition, value) => ({ ...condition, [name]: value === "true" }),
});

const player: Slot = {
    read: ({ team = "enemy", position }) => `${team} ${position}`,
    write: (condition, value) => {
        const [team, position] = value.split(" ") as [Condition["team"], string];
        const { championKey: _, ...rest } = condition; // one champion can only be meant of "any"
        return { ...(position === "any" ? condition : (rest as Condition)), team, position };
    },
};

/** Who did it: anybody, unless the players are asked for. */
const actor: Slot = {
    read: (condition) => (condition.actorFilter === false ? "anyone" : player.read(condition)),
    write: (condition, value) => (value === "anyone" ? { ...condition, actorFilter: false } : { ...player.write(condition, value), actorFilter: true }),
};

const leads = { ahead: ["gte", 1], behind: ["lte", -1], apart: ["abs_gte", 1], behindAtMost: ["gte", -1], aheadAtMost: ["lte", 1] } as const;

/** How one side stands to the other: the condition has a comparison with a number that can be negative. */
const lead: Slot = {
    read: ({ compare, value = 0 }) =>
        compare === "abs_gte" ? "apart" : compare === "gte" ? (value < 0 ? "behindAtMost" : "ahead") : value < 0 ? "behind" : "aheadAtMost",
    write: (condition, value) => {
        const [compare, sign] = leads[value as keyof typeof leads];
        return { ...condition, compare, value: sign * Math.abs(condition.value ?? 0) };
    },
};

/** Most conditions call it `team`. */
const side: Slot = {
    read: (condition) => String(condition.side ?? condition.team),
    write: (condition, value) => ({ ...condition, [condition.side === undefined ? "team" : "side"]: value }),
};

/** Of a single player, "at most 0" says that he isn't so. */
const whether: Slot = {
    read: ({ compare, count }) => String(compare !== "lte" || count !== 0),
    write: ({ count: _, ...condition }, value) =>
        (value === "true" ? { ...condition, compare: "gte" } : { ...condition, compare: "lte", count: 0 }) as Condition,
};

export interface Share {
    position: string;
    weight: number;
}

/** Who is compared with whom. */
const sides: Slot = {
    read: ({ my, enemy }) => {
        if (!my && !enemy) return "any";
        const [mine, theirs] = [my, enemy] as Share[][];
        const isUsual = mine?.length === 1 && theirs?.length === 1 && mine[0]!.weight === 1 && theirs[0]!.weight === 1;
        return isUsual && mine[0]!.position === theirs[0]!.position ? mine[0]!.position : "chosen";
    },
    write: (condition, position) => ({ ...condition, my: [{ position, weight: 1 }], enemy: [{ position, weight: 1 }] }),
};

const slots: Partial<Record<string, Slot>> = {
    who: player, whose: player, whom: player, is: player, has: player, actor, lead, sides, whether,
    ally: field("position"), opponent: field("position"),
    side, owner: field("team"), power: field("phase"),
    byTeam: optional("byTeam"), structureTeam: optional("structureTeam"), structureLane: optional("structureLane"),
    dead: flag("dead"), selfNearby: flag("selfNearby"),
};
export const slotOf = (name: string) => slots[name] ?? field(name);

const matchTimes = ["at_time", "before_time"];
const moments = [...matchTimes, "interval"];

/** A number that a slot holds, and its bounds; `amount` is one without its sign. */
export const numberIn = (condition: Condition, slot: string) => {
    const name = slot === "amount" ? "value" : slot;
    const bounds = kinds[condition.kind]?.numbers?.[name];
    if (!bounds) return undefined;
    const isAmount = slot === "amount";
    const isMoment = moments.includes(condition.kind);
    const value = Number(condition[name] ?? bounds.default ?? (name === "count" ? 1 : 0));
    return {
        value: isAmount ? Math.abs(value) : value,
        min: isAmount ? Number(condition.kind === "alive_diff") : bounds.min,
        max: bounds.maxByMetric?.[String(condition.metric)] ?? bounds.max,
        whole: bounds.integer,
        isMoment,
        isMatchTime: matchTimes.includes(condition.kind),
        unit: isMoment ? "" : bounds.unit,
        write: (to: number): Condition => ({ ...condition, [name]: isAmount && value < 0 ? -to : to }),
    };
};

/** What the player has written: seconds for "7:05" and "425". Of the match's time he says "4" and means minutes, but not by
 * "30 s". */
export const readNumber = (text: string, isMatchTime = false) => {
    const [last = "", minutes] = text.replace("：", ":").split(":").reverse();
    const value = Number(last.replace(/[^\d.]/g, "") || NaN) + 60 * Number(minutes ?? 0);
    if (!Number.isFinite(value)) return undefined;
    const saysSeconds = minutes !== undefined || /\d\s*(s|秒)/i.test(last);
    return isMatchTime && !saysSeconds && value < 60 ? 60 * value : value;
};

/** The parts of a sentence: texts, and slots by their names. */
export const partsOf = (sentence: string): ({ slot: string } | { text: string })[] =>
    sentence
        .split(/(\{\w+\})/)
        .filter(Boolean)
        .map((part) => (part[0] === "{" ? { slot: part.slice(1, -1) } : { text: part }));

export const optionsOf = (form: string, slot: string, words: object): readonly string[] => {
    const isPlayer = slots[slot] === player;
    const usual = isPlayer ? everybody : Object.keys(words);
    const choices = kinds[kindOf(form)]?.choices?.[slotOf(slot).field ?? slot];
    return forms[form]!.options?.[isPlayer ? "who" : slot] ?? choices ?? usual;
};
