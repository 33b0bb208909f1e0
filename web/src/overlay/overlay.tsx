import { useLayoutEffect, useState } from "preact/hooks";
import { useEvent, useKept, useLocale } from "../shared/hooks";
import { useVoice, voice } from "../shared/speaker";
import type { Locale } from "../shared/texts";
import { Capsules } from "./capsules";
import type { Guidance, ReminderLight, ReminderSound, StatusBubble } from "./contract";
import { useGuidance } from "./guidance";
import { lightsAfter } from "./lights";
import { Opponent } from "./opponent/opponent";
import { Panel } from "./panel";
import { playReminderSound } from "./reminder_sound";

const useStatus = () => {
    const [bubble, setBubble] = useKept<StatusBubble | null>("status", null);
    useEvent<[Guidance]>("tarn:live-guidance-update", ([card]) => {
        if (card.statusBubble !== undefined) setBubble(card.statusBubble);
    });
    return bubble;
};

const useLights = () => {
    const [lights, setLights] = useKept<ReminderLight[]>("lights", []);
    useEvent<[ReminderLight]>("tarn:reminder-light-update", ([change]) =>
        setLights((now) => lightsAfter(now, change, Date.now())),
    );
    useLayoutEffect(() => {
        const sweep = setInterval(
            () => setLights((now) => (now.length ? lightsAfter(now, null, Date.now()) : now)),
            500,
        );
        return () => clearInterval(sweep);
    }, []);
    return lights;
};

/** Whether the player is in a match and looks at it: only then is anything drawn. */
const useWatching = () => {
    const [inMatch, setInMatch] = useState(false);
    const [inFront, setInFront] = useState(true);
    useEvent<[{ presentation?: string }]>("tarn:overlay-runtime-snapshot", ([snapshot]) =>
        setInMatch(snapshot.presentation === "live_minimal"),
    );
    useEvent<{ foreground?: boolean }>("tarn:coach-voice-health-state", ({ foreground }) => setInFront(foreground !== false));
    return inMatch && inFront;
};

export const Overlay = ({ first }: { first: Locale }) => {
    const locale = useLocale(first);
    const watching = useWatching();
    const text = useGuidance();
    const status = useStatus();
    const lights = useLights();
    useVoice();
    useEvent("tarn:coach-voice-skip-line", () => voice.interrupt());
    useEvent<ReminderSound>("tarn:coach-reminder-sound", (reminder) => void playReminderSound(reminder).catch(reportError));

    if (!watching) return null;
    const state = status?.text || status?.title || status?.label;
    return (
        <>
            {text && (
                <Panel id="live-guidance" class="guidance" role="status">
                    {text}
                </Panel>
            )}
            {(state || lights.length > 0) && (
                <Panel list id="status-light" class="lights">
                    {state && <li data-tone={status?.tone}>{state}</li>}
                    {lights.map(({ sourceKey, color, label }) => (
                        <li key={sourceKey} data-tone={color}>
                            {label}
                        </li>
                    ))}
                </Panel>
            )}
            <Opponent />
            <Capsules locale={locale} />
        </>
    );
};
