import { championName } from "./champions";
import { number, percent } from "./formats";
import * as texts from "./scene_texts";
import { takenWords } from "./taken";
import { useTexts } from "./texts";

/** A moment of a match that is worth seeing again. */
export interface SceneTold {
    tag?: string | null;
    /** How many fell in a fight. */
    fallen?: { ally: number; enemy: number } | null;
    /** What fell, by the official timeline's word, and to which team. */
    taken?: string | null;
    team?: "ALLY" | "ENEMY" | null;
    /** What the player had to do with it. */
    part?: "actor" | "victim" | "helper" | "" | null;
    /** Whom the player killed, or who killed him. */
    championIds?: (number | null | undefined)[];
    /** By how much his team gained or lost in that minute. */
    swing?: { kind: string; value: number } | null;
}

const aboutWhatFell = ["baron", "herald", "dragon", "objective", "structure"];

const swingWords = ({ kind, value }: NonNullable<SceneTold["swing"]>, t: typeof texts.zh) => {
    if (kind === "team_gold_swing") return t.gold(number(Math.abs(value)), value > 0);
    return kind === "win_chance_swing" ? t.chance(percent(Math.abs(value)), value > 0) : undefined;
};

export const sceneWords = ({ tag, fallen, taken, team, part, championIds = [], swing }: SceneTold) => {
    const t = useTexts(texts);
    const kind = tag ?? "event";
    const champions = championIds.map((id) => championName(id)).filter(Boolean);
    if (kind === "teamfight" && fallen) return t.fight(fallen.enemy, fallen.ally);
    if (["kill", "event"].includes(kind) && part === "helper") return t.tags.assist!;
    if (["kill", "multikill"].includes(kind) && part !== "helper" && champions.length) return t.killed(champions.join(t.and));
    if (kind === "death" && champions.length) return t.killedBy(champions[0]!);
    if (taken && team && aboutWhatFell.includes(kind)) return takenWords(taken, part === "actor" ? "you" : team === "ALLY" ? "ours" : "theirs");
    const swung = ["gold_swing", "win_swing"].includes(kind) && swing && swingWords(swing, t);
    return swung || (t.tags[kind] ?? t.tags.event!);
};
