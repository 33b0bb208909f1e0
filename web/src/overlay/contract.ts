// What the program and the main overlay's page say to each other during a match.
import { steadyTime } from "../shared/clock";
import type { Line } from "../shared/voice";
import { answerRank, lessonRank, noticeRank, type Text } from "./turns";
import type { Decision } from "./viewed";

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
    coachNoticeDecision?: { fireId?: string; ruleId?: string; observedAtGameTime?: number; expiresAtMs?: number; jungleCall?: object | null };
    liveQuestionDecision?: object;
    supportDecisionPilot?: Decision | null;
    /** Withdraws the card of this reminder, and no other. */
    clearReminderId?: string;
    statusBubble?: StatusBubble | null;
    speech?: Speech;
    voiceContext?: { gameId?: string; role?: string };
}

/** What the coach answers, in parts that can be taken in at a glance. */
export interface AnswerText {
    /** What he was asked, where the player can't read that elsewhere. */
    question?: string;
    conclusion: string;
    situation?: string;
}

export const wordsOf = ({ question, conclusion, situation }: AnswerText) => [question, conclusion, situation].filter(Boolean).join("\n");

export type Tone = "go" | "prepare" | "danger" | "stable" | "muted";

/** What the coach makes of the player's situation: a colour, and in Chinese the situation and what can be done. */
export interface StatusBubble {
    tone?: Tone;
    label?: string;
    short?: string;
}

export interface StatusLight extends StatusBubble {
    tone: Tone;
    since: number;
    until: number;
}

/** "tarn:reminder-light-update" */
export interface ReminderLight {
    sourceKey: string;
    color?: string;
    label?: string;
    expiresAtMs?: number;
    clear?: boolean;
}

/** "tarn:overlay-layout-motion": the player moves a panel; without a place, he has given it up. */
export interface PanelMotion {
    id: string;
    x?: number;
    y?: number;
    scale?: number;
    clear?: boolean;
}

/** "tarn:coach-reminder-sound": the player has given a reminder a sound of its own. */
export interface ReminderSound {
    gameId: string;
    sound: string;
    fireId?: string;
    ruleId?: string;
    /** Whether the program wants to keep how it sounded. */
    capture?: boolean;
}

/** A reminder that has come, in a match. */
export interface Reminder {
    gameId: string;
    fireId: string;
    ruleId: string;
}

const usualDurationMs = 8000;
const lesson = /^(opening-book|mid-teach|jungle-teach)-/;
const notices = ["equipment_notice", "ward_notice"];

/** An answer goes before a reminder, then come lessons, then what has merely been noticed. */
const rankOf = ({ displayMode = "", coachNoticeDecision, liveQuestionDecision }: Guidance) => {
    if (liveQuestionDecision) return answerRank;
    if (notices.includes(displayMode)) return noticeRank;
    return lesson.test(coachNoticeDecision?.ruleId ?? "") ? lessonRank : 1;
};

/** The end of a status alone; whatever there is to read stays. */
export const endsStatusOnly = ({ show, displayMode }: Guidance) => show === false && displayMode === "status_only";

const leastStatusMs = 3000;

/** The status that is on after this card. Most cards are about something else and leave it alone. One that has just come
 * can be read before another takes its place; danger doesn't wait for that, and a call to act never outlives its chance. */
export const statusAfter = (light: StatusLight | null, card: Guidance, now: number): StatusLight | null => {
    const { show, statusBubble: bubble, displayDurationMs: showMs = usualDurationMs } = card;
    const readUntil = light && light.tone !== "go" ? light.since + leastStatusMs : now;
    if (show === false) {
        if (!endsStatusOnly(card) && bubble !== null) return light;
        return light && endsStatusOnly(card) && now < readUntil ? { ...light, until: readUntil } : null;
    }
    if (!bubble?.tone) return light;
    const { tone, label, short } = bubble;
    const isSame = light?.tone === tone && light.label === label;
    if (light && !isSame && tone !== "danger" && now < readUntil) return { ...light, until: Math.max(light.until, readUntil) };
    return { tone, label, short, since: isSame ? light.since : now, until: now + showMs };
};

/** The reminder that a card is about; nothing for what else the coach has to say. */
export const reminderOf = ({ coachNoticeDecision: notice, voiceContext }: Guidance): Reminder | undefined =>
    notice?.fireId && notice.ruleId && voiceContext?.gameId
        ? { gameId: voiceContext.gameId, fireId: notice.fireId, ruleId: notice.ruleId }
        : undefined;

/** What is to be read of a card that has just come; nothing for one that is only spoken. */
export const textOf = (card: Guidance, now: number): Text | null => {
    const text = card.displayMode === "voice_only" ? null : card.teachingSubtitle || card.primaryTip;
    if (!text || card.show === false) return null;
    const { displayDurationMs: showMs = usualDurationMs, speech, coachNoticeDecision: notice } = card;
    const rank = rankOf(card);
    const expiresAtMs = speech?.expiresAtMs ?? notice?.expiresAtMs;
    return {
        text, showMs, rank,
        panel: rank === noticeRank ? "fact-notices" : undefined,
        holdsUntil: expiresAtMs === undefined ? now + showMs : steadyTime(expiresAtMs),
        isUrgent: !!notice?.jungleCall,
        reminderId: card.reminderDecision?.reminderId,
        decision: card.supportDecisionPilot ?? undefined,
        reminder: reminderOf(card),
        voiced: lineOf(card) !== null,
    };
};

/** What is to be said of a card that has just come; nothing for most. */
export const lineOf = (card: Guidance): Line | null => {
    const { speech, voiceContext: { gameId = "", role = "" } = {}, displayMode } = card;
    if (!speech?.enabled || speech.suppressionReason || !speech.text) return null;
    const { text, locale, priority, receiptId = "", semanticKey, startBeforeMs, expiresAtMs = 0 } = speech;
    return {
        decision: card, text, locale, priority, gameId, receiptId,
        semanticKey: `${gameId}:${role}:${semanticKey}`,
        startBeforeMs: steadyTime(startBeforeMs ?? expiresAtMs),
        captionMs: displayMode === "voice_only" ? 0 : speech.estimatedDurationMs,
    };
};
