import { useState } from "preact/hooks";
import { call } from "../../shared/call";
import { useSetting } from "../../shared/parts";
import { source, useSource } from "../../shared/source";
import type { zh as texts } from "./texts";

export type Quality = "economy" | "balanced" | "high" | "480p20" | "720p30" | "720p60" | "1080p30" | "1080p60" | "source30" | "source60";

/** How matches are recorded. What isn't known can't be changed, and stays as it is. */
export interface Chosen {
    quality: Quality;
    directory: string;
    maxStorageGiB: number;
    autoCleanup: boolean;
    audioEnabled?: boolean;
    telemetryEnabled?: boolean;
}
interface Setup {
    recommendation: { quality?: Quality };
    audioCapabilities: { processLoopbackSupported: boolean };
    /** `completed`: saved once. There are no videos before that. */
    settings: Chosen & { completed: boolean };
}

const setup = source<Setup>({ ask: "recording_get_setup", event: "tarn:auto-config-updated", everyones: true });

/** Until the player has looked at the set-up there are no videos, whatever his other settings say. */
export const useMakesVideos = () => useSource(setup, ({ settings }) => settings.completed).value === true;

type NoticeName = keyof typeof texts.notices;
export const notices = source<NoticeName[]>({ ask: "recording_get_notices", event: "tarn:recording-notices-changed", everyones: true });

// For a player whose record is damaged: saving replaces it.
export const afresh: Setup = {
    recommendation: {},
    audioCapabilities: { processLoopbackSupported: false },
    settings: { quality: "720p30", directory: "", maxStorageGiB: 20, autoCleanup: true, completed: false },
};

/**
 * The program takes these members and no others. Whether matches are recorded at all has a switch of its own, which is
 * left alone unless videos begin.
 */
export const payloadOf = (
    { quality, directory, maxStorageGiB, autoCleanup, audioEnabled, telemetryEnabled }: Chosen,
    enabled?: true,
) => ({ preferences: { quality, directory, maxStorageGiB, autoCleanup, audioEnabled, telemetryEnabled }, enabled });

/**
 * The set-up as it stands on the page. Each change is saved with all the rest; before the first time, `change` only
 * notes what the player wants, and `begin` saves it.
 */
export const useSetup = () => {
    const { failure: unread } = useSource(setup);
    const { value, failedAt, save } = useSetting(setup);
    const [wanted, want] = useState<Partial<Chosen>>({});
    const isDamaged = unread?.code === "recording_preferences_unavailable";
    const known = isDamaged ? afresh : value;
    if (!known) return undefined;

    const { completed } = known.settings;
    const chosen = { ...known.settings, ...wanted };
    const saved = (next: Chosen, enabled?: true) => call<Setup>("recording_save_setup", { payload: payloadOf(next, enabled) });
    const change = (part: Partial<Chosen>) => {
        if (!completed) return want((before) => ({ ...before, ...part }));
        const latest = setup.known.value ?? known; // while he chose a folder, he may have changed something else
        const next = { ...latest.settings, ...part };
        return save({ ...latest, settings: next }, () => saved(next), Object.keys(part)[0]);
    };
    const begin = async () => {
        const now = await saved(chosen, true);
        want({});
        // That videos are made now is no news for him.
        await call("recording_acknowledge_notice", { notice: "upgrade", disable: false }).then(notices.again, reportError);
        await setup.save(now, async () => now);
        return undefined;
    };
    return { ...known, chosen, isDamaged, completed, failedAt, change, begin };
};
