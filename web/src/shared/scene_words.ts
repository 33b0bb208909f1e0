import { championName } from "./champions";
import { number, percent } from "./formats";
import * as texts from "./scene_texts";
import { takenWords } from "./taken";
import { useTexts } from "./texts";

/** A moment of a match that is worth seeing again. */
export interface SceneTold {
    tag?: string | null;
    /** What fell, by the official timeline's word, and to which team. */
    taken?: string | null;
    team?: "ALLY" | "ENEMY" | null;
    /** What the player had to do with it. */
    part?: "actor" | "victim" | "helper" | "" | null;
    /** Whom the player killed, or who killed him. */
    championId?: number | null;
    /** By how much his team gained or lost in that minute. */
    swing?: { kind: string; value: number } | null;
}

const swingWords = ({ kind, value }: NonNullable<SceneTold["swing"]>, t: typeof texts.zh) => {
    if (kind === "team_gold_swing") return t.gold(number(Math.abs(value)), value > 0);
    return kind === "win_chance_swing" ? t.chance(percent(Math.abs(value)), value > 0) : undefined;
};

/** What happened says more than the kind of scene; that is told where nothing else is known. */
export const sceneWords = ({ tag, taken, team, part, championId, swing }: SceneTold) => {
    const t = useTexts(texts);
    const champion = championName(championId);
    if (taken && team) return takenWords(taken, part === "actor" ? "you" : team === "ALLY" ? "ours" : "theirs");
    if (part === "helper") return t.tags.assist!;
    if (part === "actor" && champion) return t.killed(champion);
    if (part === "victim" && tag !== "shutdown_death") return champion ? t.killedBy(champion) : t.tags.death!;
    const swung = ["gold_swing", "win_swing"].includes(tag ?? "") && swing && swingWords(swing, t);
    return swung || (t.tags[tag ?? "event"] ?? t.tags.event!);
};
