import { expect, test } from "vitest";
import { type Guidance, lineOf, textOf } from "./contract";

const card: Guidance = {
    voiceContext: { gameId: "7001", role: "MID" },
    speech: { enabled: true, text: "Ward.", receiptId: "n1", semanticKey: "n1", startBeforeMs: null, expiresAtMs: 9000 },
};

test("a line without a latest beginning may begin for as long as it is true", () => {
    expect(lineOf(card)).toMatchObject({ text: "Ward.", semanticKey: "7001:MID:n1", startBeforeMs: 9000 });
    expect(lineOf({ ...card, speech: { ...card.speech, startBeforeMs: 2000 } })?.startBeforeMs).toBe(2000);
});

test("most cards say nothing", () => {
    for (const speech of [undefined, { enabled: false }, { ...card.speech, suppressionReason: "muted" }, { enabled: true }])
        expect(lineOf({ ...card, speech })).toBeNull();
});

test("what is read has its place in the order, and an end", () => {
    const notice = (ruleId: string) => ({ primaryTip: "Ward.", coachNoticeDecision: { ruleId, expiresAtMs: 5000 } });
    const cards: [Guidance, rank?: number, holdsUntil?: number][] = [
        [{ ...notice(""), liveQuestionDecision: {} }, 0, 5000],
        [notice("mine"), 1, 5000],
        [{ ...notice("mine"), speech: card.speech }, 1, 9000],
        [notice("mid-teach-3"), 2, 5000],
        [{ primaryTip: "Sword.", displayMode: "equipment_notice" }, 3, 8100],
        [{ primaryTip: "Ward.", displayMode: "voice_only" }],
        [{ primaryTip: "Ward.", show: false }],
    ];
    for (const [shown, rank, holdsUntil] of cards) {
        const text = textOf(shown, 100);
        expect([text?.rank, text?.holdsUntil]).toEqual([rank, holdsUntil]);
    }
});
