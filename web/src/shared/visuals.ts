import { source } from "./source";

/** Settings of what the player sees and hears during matches. Areas add the members that they need. */
export interface Visuals {
    coachVoiceEnabled: boolean;
    volume: number;
}

export const visuals = source<Visuals>({ ask: "settings_get_visuals", event: "tarn:update-visuals", brings: "value" });
