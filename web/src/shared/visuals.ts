import { call } from "./call";
import { source } from "./source";

/** How the player wants a panel of the main overlay. */
export interface PanelVisuals {
    visible?: boolean;
    scale?: number | null;
    /** Where he has put it. */
    x?: number | null;
    y?: number | null;
    /** Its own size then, and the game's: places of earlier versions lack them. */
    width?: number;
    height?: number;
    viewportWidth?: number;
    viewportHeight?: number;
}

/** Settings of what the player sees and hears during matches. Areas add the members that they need. */
export interface Visuals {
    coachVoiceEnabled: boolean;
    volume: number;
    /** During a match, the program does as little as it can beside the game. */
    smoothModeEnabled?: boolean;
    fontSize?: number; // beside the client
    liveQuestionAnswersEnabled?: boolean;
    coachBubbleFrequencyMode?: "quiet" | "standard" | "active";
    ostrelEnabled?: boolean;
    mayhemOcrEnabled?: boolean;
    mayhemOcrUserOptIn?: boolean;
    riftCompanionVoiceEnabled?: boolean;
    mayhemCompanionVoiceAvailable?: boolean;
    mayhemCompanionVoiceEnabled?: boolean;
    /** Whether the coach hears the player while he holds a key, or all the time. */
    voiceInputMode?: "push_to_talk" | "real_time";
    overlaySurfaceVisuals?: Partial<Record<string, PanelVisuals>>;
}

/** All that the player says in a match is heard, and he needs no key. */
export const listensByItself = ({ voiceInputMode }: Visuals) => voiceInputMode === "real_time";

export const panelScales = { smallest: 0.8, largest: 1.5 };

export const panelVisuals = ({ overlaySurfaceVisuals }: Visuals, panel: string) => {
    const { visible = true, scale, ...place } = overlaySurfaceVisuals?.[panel] ?? {};
    return { ...place, visible, scale: Math.min(Math.max(scale ?? 1, panelScales.smallest), panelScales.largest) };
};

// The event and the answer to a change bring what is stored, which lacks all that the player has never chosen.
export const visuals = source<Visuals>({ ask: "settings_get_visuals", event: "tarn:update-visuals" });

export const changeVisuals = async (payload: Partial<Visuals>) => {
    await call("settings_update_visuals", { payload });
    return call<Visuals>("settings_get_visuals");
};
