import { Section } from "../../shared/parts";
import { source, useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import * as texts from "./last_lines_texts";

/** What the coach wanted to say, and what has become of it. */
interface Line {
    id: number;
    text: string;
    status: "candidate" | "queued" | "waiting" | "started" | "ended" | "interrupted" | "skipped" | "rejected" | "failed";
    reason: string;
    /** The reminder that was heard in its place */
    otherText?: string;
}

const lastLines = source<{ alerts: Line[] }>({
    ask: "coach_voice_control",
    args: { payload: { op: "alert_history" } },
    event: "tarn:gameflow-phase",
});

type Reason = keyof typeof texts.zh.reasons;

// What else a line is refused for says nothing to the player.
const reasons: Partial<Record<string, Reason>> = {
    merged_with_builtin: "own",
    merged_with_similar: "similar",
    same_moment_limit: "together",
    opening_limit: "opening",
    cooldown_same_side: "again",
    cooldown_side_unknown: "again",
    already_spoken: "again",
    ordinary_cooldown: "enough",
    match_budget: "enough",
    window_budget: "enough",
    audio_budget: "enough",
    urgent_budget: "enough",
    mayhem_companion_cap: "enough",
    player_busy: "busy",
    user_input: "talking",
    voice_disabled: "off",
    speak_false: "off",
    system_reminder_disabled: "off",
    danger_reminders_paused: "off",
    resource_window_reserved: "timer",
    expired: "late",
    voice_expired: "late",
    opportunity_consumed: "late",
    source_invalid: "late",
    source_changed: "late",
    no_sound: "noSound",
};

const fateOf = ({ status, reason, otherText }: Line, t: typeof texts.zh) => {
    if (status === "ended") return undefined;
    if (status === "started") return t.saying;
    if (status === "interrupted") return t.cutOff;
    if (status === "candidate" || status === "queued" || status === "waiting") return t.waits;
    const known = reasons[reason];
    const why = known && t.reasons[known];
    return t.silent(why && otherText ? t.other(why, otherText) : why);
};

/** The newest first, and why one wasn't heard. */
export const LastLines = () => {
    const t = useTexts(texts);
    const { alerts = [] } = useSource(lastLines).value ?? {};
    if (!alerts.length) return null;
    return (
        <Section title={t.title}>
            <div class="lesson-heard">
                {alerts.map((line) => (
                    <p key={line.id}>
                        {line.text}
                        <small>{fateOf(line, t)}</small>
                    </p>
                ))}
            </div>
        </Section>
    );
};
