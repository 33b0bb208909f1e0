import { championName } from "./champions";
import * as texts from "./scene_texts";
import { takenWords } from "./taken";
import { useTexts } from "./texts";

/** A moment of a match that is worth seeing again. */
export interface SceneTold {
    tag?: string | null;
    /** How many fell in a fight. */
    fallen?: { ally: number; enemy: number } | null;
    /** Who took what was taken. */
    team?: "ALLY" | "ENEMY" | null;
    /** Whom the player killed, or who killed him. */
    championId?: number | null;
}

const monsters: Partial<Record<string, string>> = { baron: "BARON_NASHOR", herald: "RIFTHERALD", dragon: "DRAGON" };

export const sceneWords = ({ tag, fallen, team, championId }: SceneTold) => {
    const t = useTexts(texts);
    const kind = tag ?? "event";
    const champion = championName(championId);
    if (kind === "teamfight" && fallen) return t.fight(fallen.enemy, fallen.ally);
    if (kind === "kill" && champion) return t.killed(champion);
    if (kind === "death" && champion) return t.killedBy(champion);
    if (monsters[kind] && team) return takenWords(monsters[kind], team === "ALLY" ? "ours" : "theirs");
    return t.tags[kind] ?? t.tags.event!;
};
