import { number } from "../shared/formats";
import { Picture } from "../shared/parts/picture";
import { useTexts } from "../shared/texts";
import { type BuildPlan, nameOf, purchaseOf } from "./plan";
import * as texts from "./texts";

export const BuildPanel = ({ of }: { of: BuildPlan }) => {
    const t = useTexts(texts);
    const { status, plan, refreshing, reasonCode } = of;
    const ground = { "--ground": `${1 - (of.presentation?.transparency ?? 30) / 100}` };
    if (status === "hidden") return null;

    const target = status === "ready" ? plan?.target : null;
    if (!target) {
        const words = status === "complete" ? t.complete : status === "unavailable" ? (t.reasons[reasonCode ?? ""] ?? t.unavailable) : (t.reasons[reasonCode ?? ""] ?? t.waiting);
        return (
            <div class="build alone" style={ground}>
                <p>{words}</p>
            </div>
        );
    }
    const purchase = purchaseOf(of);
    const name = nameOf(target);
    return (
        <div class="build" data-state={purchase.kind === "whole" ? "payable" : undefined} data-refreshing={refreshing || undefined} style={ground}>
            <Picture of="item" id={target.itemId ?? 0} name={name} size={40} />
            <b>{name}</b>
            <span class="cost">{number(target.remainingCost ?? 0)}</span>
            <p>{t.purchase[purchase.kind](number(purchase.missing ?? 0))}</p>
        </div>
    );
};
