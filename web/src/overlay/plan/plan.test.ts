import { expect, test } from "vitest";
import { type Planned, type PlanUpdate, plannedAfter, plannedIn } from "./plan";

const after = (...updates: PlanUpdate[]) => updates.reduce<Planned>(plannedAfter, {});
const pending = (openingBriefStatus: string, mainlineGeneration = 1) => ({ ready: false, openingBriefStatus, phase: "opening", mainlineGeneration });
const ready = (openingBrief: object, rest: PlanUpdate = {}) => ({ ready: true, mainlineGeneration: 1, openingBrief: { ...openingBrief }, ...rest });

test("A plan stays until there is another, or another match", () => {
    const farm = ready({ title: "Farm to six" });
    expect(after(pending("generating"), farm).plan?.title).toBe("Farm to six");
    expect(after(farm, pending("generating"), pending("unavailable")).plan?.title).toBe("Farm to six");
    expect(after(farm, { teachingOnly: true }).plan?.title).toBe("Farm to six");
    expect(after(farm, ready({})).plan?.title).toBe("Farm to six");
    expect(after(farm, ready({ headline: "Group up" })).plan?.title).toBe("Group up");
    expect(after(farm, pending("generating", 2)).plan).toBeUndefined();
    expect(after(farm, pending("generating", 2)).absence?.status).toBe("generating");
});

test("What the service never has is no news", () => {
    expect(after(pending("generating"), { ...pending("unavailable"), unavailableReason: "not_offered" }).absence).toBeUndefined();
    expect(after(pending("unavailable")).absence?.status).toBe("unavailable");
});

test("A plan is read wherever its words stand", () => {
    const full = { mainlineTitle: " Roam ", primaryTip: "Push first", actions: ["Ward", { text: "Go" }, "", 3], riskTip: "Their jungler" };
    const plan = { title: "Roam", summary: "Push first", steps: ["Ward", "Go"], boundary: "Their jungler" };
    expect(after(ready({ title: " ", userVisible: full })).plan).toEqual(plan);
    expect(after(ready({}, { coachPlanPackage: { userVisible: full } })).plan).toEqual(plan);
});

test("A plan ends with its match, not with what came before it", () => {
    const early = plannedIn(after(ready({ title: "Farm to six" })), false);
    const during = plannedIn(early, true);
    expect(during.plan?.title).toBe("Farm to six");
    expect(plannedIn(plannedAfter(during, pending("generating")), false)).toEqual({});
});
