import { itemName } from "../../shared/items";
import type { OwnSkillHud } from "./own_skills";

/** "tarn:coach-reference-update": the usual first items, the player's lane opponent, and his own skill points. */
export interface CoachReference {
    /** Whether the opponent is known for certain, and the match has begun. */
    show?: boolean;
    gameTime?: number | null;
    expiresAtMs: number;
    /** As the game writes it, in its own language. */
    champion?: string | null;
    championKey?: string;
    skillEstimates?: { entries: SkillEstimate[] } | null;
    /** The usual first items, or only the reason why there are none. */
    starter?: string | { options: { items: { itemId: number; name: string; quantity: number }[] }[] };
    ownSkillUpgrade?: { opportunityKey: string; unspentPoints: number; recommendedSlot?: string | null } | null;
    /** Only while there is a point to spend, and where the game's own settings can be read */
    ownSkillHud?: OwnSkillHud | null;
}

/** How many seconds an ability takes to be ready again, from the shortest to the longest time. */
interface SkillEstimate {
    slot: string;
    estimatedAfterUseSecondsRange: [shortest: number, longest: number] | null;
}

export const opponentOf = ({ show, champion: name, championKey: key = "" }: CoachReference) => (show && name ? { name, key } : null);

const firstPointKeptUntil = 35; // many wait with it until they know what they begin with

export const upgradeOf = ({ gameTime, ownSkillUpgrade }: CoachReference) =>
    (gameTime ?? 0) >= firstPointKeptUntil ? ownSkillUpgrade : null;

/** "Q 4–7", and "Q –" for what isn't known. Nothing when all of it isn't. */
export const cooldownsOf = ({ skillEstimates }: Pick<CoachReference, "skillEstimates">) => {
    const entries = skillEstimates?.entries ?? [];
    if (entries.every(({ estimatedAfterUseSecondsRange: range }) => !range)) return [];
    return entries.map(({ slot, estimatedAfterUseSecondsRange: range }) => `${slot} ${range ? [...new Set(range)].join("–") : "–"}`);
};

export const starterOf = ({ starter }: CoachReference) => {
    if (typeof starter !== "object") return [];
    return starter.options[0]!.items.map(({ itemId, name, quantity }) => `${itemName(itemId) || name}${quantity > 1 ? ` ×${quantity}` : ""}`);
};
