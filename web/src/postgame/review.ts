import type { SceneTold } from "../shared/scene_words";

/** What a player has to show for a match. */
export interface Figures {
    championId?: number | null;
    champion?: string | null;
    kills: number;
    deaths: number;
    assists: number;
    minions: number;
    gold: number;
    damage: number;
}

/** What the program knows of a match without any review. */
export interface MatchSummary {
    result: "WIN" | "LOSS" | "UNCLEAR";
    seconds: number;
    own: Figures;
    opponent: Figures | null;
    scenes: (SceneTold & { time: number })[];
    /** The one that rang most. */
    reminder?: { text: string; times: number };
}

/** What the program tells after a match: a review, or why there is none. Texts are in the player's language. */
export interface Debrief {
    gameId: number;
    success: boolean;
    promptLogin?: boolean;
    title?: string;
    subtitle?: string;
    /** What the button leads to, where there is no review */
    ctaLabel?: string;
    headline?: string;
    positive_feedback?: string;
    main_issue?: string;
    focus_point?: string;
    lines?: string[];
    narrative_review?: { body?: string } | null;
    raw_answer?: unknown;
    locale?: string;
    error_code?: string;
    match?: MatchSummary | null;
}

const textOf = (value: unknown) => (typeof value === "string" ? value.trim() : "");

/** What there is to read in a review besides its headline: what was good, what wasn't, and what to do. */
export const sentencesOf = (debrief: Debrief) => {
    const { headline, positive_feedback: praise, main_issue: issue, focus_point: focus, lines = [] } = debrief;
    const told = { praise: textOf(praise), issue: textOf(issue), focus: textOf(focus) };
    const title = textOf(headline);
    if (told.issue === title) told.issue = "";
    const isShort = told.praise || told.issue || told.focus;
    const others = isShort ? [] : lines.map(textOf).filter((line) => line && line !== title);
    const body = textOf(debrief.narrative_review?.body) || textOf(debrief.raw_answer);
    return { title, ...told, others: others.length || isShort ? others : [body].filter(Boolean) };
};

const asObject = (value: unknown) => (value && typeof value === "object" ? (value as Record<string, unknown>) : undefined);

/** The same of a stored review. The service's answer may lie several levels deep, and long ones are text alone. */
export const readReview = (review: unknown) => {
    let body = asObject(review) ?? {};
    while (asObject(body.data) && !body.debrief) body = asObject(body.data)!;
    const debrief = asObject(body.debrief) ?? body;
    const given = asObject(review) ?? {};
    const text = [given.rawText, body.rawText, body.reviewMarkdown, body.markdownText].map(textOf).find(Boolean);
    const focus = textOf(debrief.focus_point) || textOf(asObject(debrief.focusPoint)?.action) || textOf(debrief.next_focus);
    return sentencesOf({
        ...(debrief as unknown as Debrief),
        headline: textOf(debrief.headline) || textOf(debrief.main_issue),
        focus_point: focus,
        narrative_review: asObject(body.narrative_review) ?? { body: text },
        raw_answer: body.raw_answer,
    });
};
