import { source } from "./source";

export type Role = "TOP" | "JUNGLE" | "MID" | "ADC" | "SUPPORT";
export type RoleFeature = "openingMainline" | "midLateMainline" | "liveBubbles" | "statusLights";

/** What the coach does in each role, and how the player wants his tasks. Saving replaces the whole record. */
export type CoachFeatures = Record<Role, Record<RoleFeature, boolean>> & {
    questDifficulty: "easy" | "standard" | "advanced" | "hard";
    /** How much the overlay says of them */
    questDisplayMode: "minimal" | "standard" | "detailed";
};

export const coachFeatures = source<CoachFeatures>({
    ask: "settings_get_beta_coach_features",
    event: "tarn:beta-coach-features-updated",
    brings: "value",
});
