import { expect, test } from "vitest";
import { type Guidance, lineOf } from "./contract";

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
