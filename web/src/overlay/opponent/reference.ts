import type { OwnSkillHud } from "./own_skills";

/** "tarn:coach-reference-update": what is known of the player's lane opponent, and of his own skill points. */
export interface CoachReference {
    show?: boolean;
    expiresAtMs: number;
    /** As the game writes it, in its own language. */
    champion?: string | null;
    championKey?: string;
    skillEstimates?: { entries: SkillEstimate[] } | null;
    /** The usual first items, or only the reason why there are none. */
    starter?: string | { options: { items: { name: string; quantity: number }[] }[] };
    ownSkillUpgrade?: { opportunityKey: string; unspentPoints: number; recommendedSlot?: string | null } | null;
    /** Only while there is a point to spend, and where the game's own settings can be read */
    ownSkillHud?: OwnSkillHud | null;
}

/** How many seconds an ability takes to be ready again, from the shortest to the longest time. */
interface SkillEstimate {
    slot: string;
    estimatedAfterUseSecondsRange: [shortest: number, longest: number] | null;
}

/** "Q 4–7", and "Q –" for what isn't known. Nothing when all of it isn't. */
export const cooldownsOf = ({ skillEstimates }: Pick<CoachReference, "skillEstimates">) => {
    const entries = skillEstimates?.entries ?? [];
    if (entries.every(({ estimatedAfterUseSecondsRange: range }) => !range)) return [];
    return entries.map(({ slot, estimatedAfterUseSecondsRange: range }) => `${slot} ${range ? [...new Set(range)].join("–") : "–"}`);
};

export const starterOf = ({ starter }: CoachReference) =>
    typeof starter === "object" ? starter.options[0]!.items.map(({ name, quantity }) => (quantity > 1 ? `${name} ×${quantity}` : name)) : [];
