// What the program and the main overlay's page say to each other during a match.
import { native } from "../shared/native";

/** What is to be spoken of a card; the program has decided everything but how it sounds. */
export interface Speech {
    enabled?: boolean;
    suppressionReason?: string;
    text?: string;
    locale?: string;
    priority?: number;
    receiptId?: string;
    semanticKey?: string;
    startBeforeMs?: number | null;
    expiresAtMs?: number;
    estimatedDurationMs?: number;
}

/** "tarn:live-guidance-update": one card, one line, or both. */
export interface Guidance {
    show?: boolean;
    displayMode?: string;
    primaryTip?: string | null;
    teachingSubtitle?: string | null;
    displayDurationMs?: number;
    reminderDecision?: { reminderId?: string };
    /** Withdraws the card of this reminder, and no other. */
    clearReminderId?: string;
    statusBubble?: StatusBubble | null;
    speech?: Speech;
    voiceContext?: { gameId?: string; role?: string };
}

export interface StatusBubble {
    tone?: string;
    title?: string;
    text?: string;
    label?: string;
}

/** "tarn:reminder-light-update" */
export interface ReminderLight {
    sourceKey: string;
    color?: string;
    label?: string;
    expiresAtMs?: number;
    clear?: boolean;
}

/** "tarn:coach-reminder-sound": the player has given a reminder a sound of its own. */
export interface ReminderSound {
    gameId: string;
    sound: string;
    fireId?: string;
    ruleId?: string;
}

export type Phase = "started" | "ended" | "interrupted" | "failed" | "skipped";

const voiceControl = <T>(op: string, payload: object) => native.invoke<T>("coach_voice_control", { payload: { op, ...payload } });

/** The lease: only one line speaks at a time, and only while the program agrees. */
export const voiceLease = {
    claim: (token: string, card: Guidance) =>
        voiceControl<{ granted: boolean; reason: string }>("claim", {
            token,
            coachDecision: card,
            priority: card.speech?.priority ?? 0,
        }),
    renew: (token: string, card: Guidance) =>
        voiceControl<{ granted: boolean; reason: string }>("renew", { token, coachDecision: card }),
    release: (token: string) => voiceControl("release", { token }),
};

export const sendReceipt = (card: Guidance, phase: Phase, leaseToken: string, reason = "", playbackMode = "audio") => {
    const { gameId = "", role = "" } = card.voiceContext ?? {};
    return voiceControl("receipt", {
        receipt: {
            schemaVersion: "coach_voice_receipt_v1",
            phase,
            gameId,
            receiptId: card.speech?.receiptId,
            semanticKey: `${gameId}:${role}:${card.speech?.semanticKey}`,
            reason,
            leaseToken,
            playbackMode,
        },
    });
};

export const sendSoundReceipt = ({ gameId, sound, fireId, ruleId }: ReminderSound, status: string) =>
    voiceControl("reminder_sound_receipt", {
        receipt: { schemaVersion: "coach_reminder_sound_v1", gameId, sound, fireId, ruleId, status },
    });
