import finishedItems from "finished-items";
import { championNamed } from "../../shared/champion_keys";
import { currentLocale } from "../../shared/texts";
import { type CoachReference, cooldownsOf } from "./reference";

/** "tarn:coach-enemy-skill-update": how strong the player's lane opponent is by now. */
export interface EnemySkills extends Pick<CoachReference, "skillEstimates"> {
    available: boolean;
    championKey?: string;
    championName?: string | null;
    level?: number;
    items?: { id: number }[] | null;
}

/** What is to be read of him; nothing while he isn't known. */
export const wordsOn = (enemy: EnemySkills) =>
    enemy.available
        ? {
              name: championNamed(enemy.championKey ?? "", enemy.championName),
              level: enemy.level,
              cooldowns: cooldownsOf(enemy),
              // Parts of items say little, and there is no room for them.
              items: (enemy.items ?? []).flatMap(({ id }) => finishedItems[id]?.[currentLocale() === "en-US" ? 1 : 0] ?? []),
          }
        : null;
