import type { Samples } from "../../gallery/sample";
import { BuildPanel } from "./build_plan";
import type { BuildPlan } from "./plan";

const cleaver = (more: Partial<BuildPlan>, purchasePlan: NonNullable<BuildPlan["plan"]>["purchasePlan"]): BuildPlan => ({
    status: "ready",
    refreshing: false,
    reasonCode: null,
    currentGold: 1200,
    locale: "en-US",
    plan: { status: "ready", target: { itemId: 3071, name: "Black Cleaver", remainingCost: 1300 }, purchasePlan },
    presentation: { revision: 1, transparency: 30 },
    ...more,
});
const sample = (of: BuildPlan) => ({ style: "build_plan" as const, size: [260, 92] as [number, number], show: () => <BuildPanel of={of} /> });

export default {
    saving: sample(cleaver({}, { status: "waiting", goldNeededForNextPurchase: 1300 })),
    "a part": sample(cleaver({ refreshing: true }, { status: "waiting", goldNeededForNextPurchase: 150 })),
    payable: sample(cleaver({ currentGold: 1300 }, { status: "ready", targetCompleted: true })),
    complete: sample({ ...cleaver({}, {}), status: "complete" }),
    waiting: sample({ ...cleaver({}, {}), status: "waiting", reasonCode: "plan_pending", plan: null }),
    unavailable: sample({ ...cleaver({}, {}), status: "unavailable", reasonCode: "backend_timeout", plan: null }),
} satisfies Samples;
