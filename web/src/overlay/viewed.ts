import { useLayoutEffect, useRef } from "preact/hooks";
import { native } from "../shared/native";

/** A decision that the backend proposes to a support. Its card carries this record. */
export interface Decision {
    recordId?: string;
    gameId?: string;
    accountKey?: string;
    windowId?: string;
}

/** What a player may think of one */
export const opinions = ["helpful", "outdated", "disruptive", "wrong_advice"] as const;
export type Opinion = (typeof opinions)[number];

const tell = ({ recordId, gameId, accountKey, windowId }: Decision, event: "viewed" | "feedback", reasonCode?: Opinion) => {
    const payload = { event, reasonCode, recordId, gameId, accountKey, windowId };
    // It is refused when the match or the account has changed since, and then nobody needs it.
    native.invoke("coach_support_decision_viewed", { payload }).catch(() => {});
};

/** Tells the backend, once, that the player has seen its decision. */
export const useViewed = (decision?: Decision) => {
    const told = useRef<Decision>();
    useLayoutEffect(() => {
        if (!decision || decision === told.current) return;
        told.current = decision;
        tell(decision, "viewed");
    }, [decision]);
};

export const tellOpinion = (decision: Decision, opinion: Opinion) => tell(decision, "feedback", opinion);
