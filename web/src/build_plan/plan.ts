import { itemName } from "../shared/items";

/** "tarn:build-plan-update": what to buy next, and whether the gold is there. */
export interface BuildPlan {
    status: "hidden" | "waiting" | "ready" | "complete" | "unavailable";
    refreshing: boolean;
    reasonCode: string | null;
    currentGold: number | null;
    locale: "zh-CN" | "en-US";
    plan: {
        status?: string;
        target?: { itemId?: number; name?: string; remainingCost?: number; owned?: boolean } | null;
        purchasePlan?: { status?: string; goldNeededForNextPurchase?: number; targetCompleted?: boolean };
    } | null;
    presentation?: Presentation;
}

export interface Presentation {
    revision: number;
    /** In percent */
    transparency: number;
}

export const nameOf = ({ itemId, name }: { itemId?: number; name?: string }) => itemName(itemId) || name || "";

/** What the player can do about the next item now. */
export const purchaseOf = ({ plan, currentGold }: BuildPlan) => {
    const { remainingCost = 0 } = plan?.target ?? {};
    const { status, goldNeededForNextPurchase: missing = 0, targetCompleted } = plan?.purchasePlan ?? {};
    if (status === "ready") return { kind: targetCompleted ? "whole" : "part" } as const;
    if (missing > 0 && missing < remainingCost) return { kind: "nextPart", missing } as const;
    return { kind: "saving", missing: Math.max(0, Math.ceil(remainingCost - (currentGold ?? 0))) } as const;
};
