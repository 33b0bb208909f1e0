import { championName } from "./champions";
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
    championId?: number | null;
}

const aboutWhatFell = ["baron", "herald", "dragon", "objective", "structure"];

export const sceneWords = ({ tag, fallen, taken, team, part, championId }: SceneTold) => {
    const t = useTexts(texts);
    const kind = tag ?? "event";
    const champion = championName(championId);
    if (kind === "teamfight" && fallen) return t.fight(fallen.enemy, fallen.ally);
    if (["kill", "event"].includes(kind) && part === "helper") return t.tags.assist!;
    if (kind === "kill" && champion) return t.killed(champion);
    if (kind === "death" && champion) return t.killedBy(champion);
    if (taken && team && aboutWhatFell.includes(kind)) return takenWords(taken, part === "actor" ? "you" : team === "ALLY" ? "ours" : "theirs");
    return t.tags[kind] ?? t.tags.event!;
};
