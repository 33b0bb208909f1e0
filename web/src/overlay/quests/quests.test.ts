import { expect, test } from "vitest";
import { detailInEnglish, displayed, type Quests, questsAfter, type QuestState } from "./quests";
import { englishLabels } from "./texts";

const none: Quests = { tasks: [] };
const without = (reason: string, gameId = 7001): QuestState => ({ state: "unavailable", gameId, unavailable: { reason } });

test("The selected task comes first, and the player chooses how much is said", () => {
    const state: QuestState = {
        state: "available",
        selectedTaskId: "b",
        compactLines: [
            { taskId: "a", text: "保底 稳住 0分｜保持中｜少死", statusLight: { tone: "muted" } },
            { taskId: "c", text: null },
            { taskId: "b", text: "核心 资源 5分·C｜推进中｜", statusLight: null },
        ],
    };
    const { tasks } = questsAfter(none, state);
    const said = (display?: "minimal" | "standard" | "detailed") => displayed(tasks, display).map(({ text, detail }) => `${text}: ${detail}`);
    expect(said("detailed")).toEqual(["核心 资源 5分·C: 推进中", "保底 稳住 0分: 保持中｜少死"]);
    expect(said()).toEqual(["核心 资源 5分·C: 推进中", "保底 稳住 0分: "]);
    expect(said("minimal")).toEqual(["核心 资源 5分·C: 推进中"]);
});

test("What may pass by itself is told only when it comes again", () => {
    const passing = (before: Quests, state: QuestState) => questsAfter(before, state).absence?.isPassing;
    const waiting = without("missing_fact_pack");
    expect(passing(none, without("backend_unavailable"))).toBe(false);
    expect(passing(none, waiting)).toBe(true);
    expect(passing(questsAfter(none, waiting), waiting)).toBe(false);
    expect(passing(questsAfter(none, without("missing_fact_pack", 7000)), waiting)).toBe(true);
});

test("A task is called by its name, and what it says is in the player's language", () => {
    const record = { name: "Early objectives", importanceLabel: "核心", statusLabel: "推进中", representativeMetric: "Drake first，保血量接线" };
    const [task] = questsAfter(none, {
        state: "available",
        selectedTaskId: "a",
        compactLines: [{ taskId: "a", text: "核心 Early objectives 12分·C｜推进中｜Drake first，保血量接线" }],
        tasksById: { a: record },
    }).tasks;
    expect(task!.text).toBe("Early objectives");
    expect(detailInEnglish(task!, englishLabels)).toBe("Core · Under way · Drake first, Stay healthy and farm");
    expect(detailInEnglish({ ...task!, detail: "" }, englishLabels)).toBe("");
});
