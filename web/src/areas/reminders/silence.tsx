import kinds from "reminder-conditions";
import { useBlindness } from "../../shared/sight";
import { useTexts } from "../../shared/texts";
import type { Condition, Rule } from "./reminder_library";
import * as texts from "./silence_texts";

const needsMap = ({ kind }: Condition) => !!kinds[kind]?.needsMap;

type Waiting = Pick<Rule, "conditions" | "op" | "conditionLogic" | "branches">;

/** Whether it can't ring where nothing watches the minimap. */
export const waitsForMap = ({ branches, conditions, op, conditionLogic }: Waiting): boolean => {
    if (branches?.length) return branches.every(waitsForMap);
    if (op === "and" && !conditionLogic) return conditions.some(needsMap);
    return conditions.length > 0 && conditions.every(needsMap);
};

/** Says so of a reminder that can't ring, and why. */
export const Silence = ({ rule }: { rule: Waiting }) => {
    const t = useTexts(texts);
    const blindness = useBlindness();
    return blindness && waitsForMap(rule) ? <small class="silence">{t.silent(t.reasons[blindness])}</small> : null;
};
