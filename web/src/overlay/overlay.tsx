import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { useEvent } from "../shared/hooks";
import { useVoice, voice } from "../shared/speaker";
import { Capsules } from "./capsules";
import { type Guidance, lineOf, type ReminderLight, type ReminderSound, type StatusBubble } from "./contract";
import { lightsAfter } from "./lights";
import { playReminderSound } from "./reminder_sound";

const usualDurationMs = 8000;

const textOf = (card: Guidance) =>
    card.displayMode === "voice_only" ? "" : card.teachingSubtitle || card.primaryTip || "";

/** The last card that has something to read, until its time is over or the program takes it away. */
const useCard = () => {
    const [shown, setShown] = useState<{ text: string } | null>(null);
    const reminderId = useRef<string>();
    const timer = useRef(0);
    useEvent<[Guidance]>("tarn:live-guidance-update", ([card]) => {
        const line = lineOf(card);
        if (line) void voice.say(line).catch(reportError);
        const text = textOf(card);
        if (card.show !== false && !text) return;
        const withdrawn = card.show === false ? card.clearReminderId : undefined;
        if (withdrawn && withdrawn !== reminderId.current) return;
        clearTimeout(timer.current);
        reminderId.current = card.reminderDecision?.reminderId;
        setShown(card.show === false ? null : { text });
        timer.current = window.setTimeout(() => setShown(null), card.displayDurationMs ?? usualDurationMs);
    });
    return shown;
};

const useStatus = () => {
    const [bubble, setBubble] = useState<StatusBubble | null>(null);
    useEvent<[Guidance]>("tarn:live-guidance-update", ([card]) => {
        if (card.statusBubble !== undefined) setBubble(card.statusBubble);
    });
    return bubble;
};

const useLights = () => {
    const [lights, setLights] = useState<ReminderLight[]>([]);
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

export const Overlay = () => {
    const watching = useWatching();
    const card = useCard();
    const status = useStatus();
    const lights = useLights();
    useVoice();
    useEvent("tarn:coach-voice-skip-line", () => voice.interrupt());
    useEvent<ReminderSound>("tarn:coach-reminder-sound", (reminder) => void playReminderSound(reminder).catch(reportError));

    if (!watching) return null;
    const state = status?.text || status?.title || status?.label;
    return (
        <>
            {card && (
                <p class="guidance" data-surface="live-guidance" role="status">
                    {card.text}
                </p>
            )}
            {(state || lights.length > 0) && (
                <ul class="lights" data-surface="status-light">
                    {state && <li data-tone={status?.tone}>{state}</li>}
                    {lights.map(({ sourceKey, color, label }) => (
                        <li key={sourceKey} data-tone={color}>
                            {label}
                        </li>
                    ))}
                </ul>
            )}
            <Capsules />
        </>
    );
};
