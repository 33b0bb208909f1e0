import { useTexts } from "../../shared/texts";
import * as conditionTexts from "./condition_texts";
import { describe } from "./condition_words";
import * as texts from "./library_texts";
import type { Rule } from "./reminder_library";

/** When a reminder comes, in words. */
export const useWhen = () => {
    const t = useTexts(conditionTexts);
    const { or } = useTexts(texts);
    return ({ conditions, op }: Pick<Rule, "conditions" | "op">) => conditions.map((condition) => describe(t, condition)).join(op === "or" ? or : " · ");
};
