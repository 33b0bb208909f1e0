import { expect, test, vi } from "vitest";
import { type Guidance, type StatusLight, lineOf, statusAfter, textOf } from "./contract";
import { answerRank, lessonRank, noticeRank } from "./turns";

vi.hoisted(() => vi.useFakeTimers()); // both clocks stand still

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
        [{ ...notice(""), liveQuestionDecision: {} }, answerRank, 5000],
        [notice("mine"), 1, 5000],
        [{ ...notice("mine"), speech: card.speech }, 1, 9000],
        [notice("mid-teach-3"), lessonRank, 5000],
        [{ primaryTip: "Sword.", displayMode: "equipment_notice" }, noticeRank, 8100],
        [{ primaryTip: "Ward.", displayMode: "voice_only" }],
        [{ primaryTip: "Ward.", show: false }],
    ];
    for (const [shown, rank, holdsUntil] of cards) {
        const text = textOf(shown, 100);
        expect([text?.rank, text?.holdsUntil]).toEqual([rank, holdsUntil]);
    }
    const call = { ...notice("mine").coachNoticeDecision, jungleCall: { call: "gank" } };
    expect(textOf({ primaryTip: "Gank.", coachNoticeDecision: call }, 100)?.isUrgent).toBe(true);
});

test("a status stays until its time is over or it is taken away", () => {
    const go: StatusLight = { tone: "go", label: "上路有抓人机会", short: "抓上路 · 继续刷野", since: 0, until: 3100 };
    const { since: _, until: __, ...bubble } = go;
    const cases: [Guidance, StatusLight | null][] = [
        [{ statusBubble: bubble, displayDurationMs: 3000 }, go],
        [{ statusBubble: { tone: "danger" }, displayDurationMs: 2000 }, { tone: "danger", since: 100, until: 2100 }],
        [{ primaryTip: "Ward.", statusBubble: null }, { ...go, until: 1000 }],
        [{ show: false, clearReminderId: "r" }, { ...go, until: 1000 }],
        [{ show: false, displayMode: "status_only" }, null],
        [{ show: false, statusBubble: null }, null],
    ];
    for (const [shown, after] of cases) expect(statusAfter({ ...go, until: 1000 }, shown, 100)).toEqual(after);
});

test("a status can be read before it changes", () => {
    const ready: StatusLight = { tone: "prepare", label: "附近入口有威胁", since: 1000, until: 4000 };
    const other = { statusBubble: { tone: "prepare", label: "附近我方人数少" }, displayDurationMs: 3000 } as const;
    const end = { show: false, displayMode: "status_only" };
    expect(statusAfter(ready, other, 2000)).toEqual(ready);
    expect(statusAfter(ready, other, 4000)).toMatchObject({ label: "附近我方人数少", since: 4000 });
    expect(statusAfter(ready, end, 2000)).toEqual(ready);
    expect(statusAfter(ready, end, 4000)).toBeNull();
    expect(statusAfter({ ...ready, tone: "go" }, end, 2000)).toBeNull();
    expect(statusAfter(ready, { statusBubble: { tone: "danger" } }, 2000)?.tone).toBe("danger");
});
