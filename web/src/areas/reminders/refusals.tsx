import { useState } from "preact/hooks";
import type { Failure } from "../../shared/call";
import { wordsFor } from "../../shared/errors";
import { Notice } from "../../shared/parts";
import { useTexts } from "../../shared/texts";
import { refusedNumber, refusedRule } from "./reminder_library";
import * as texts from "./refusal_texts";

/** Why something was refused, for the player. `names` are the reminders of the plan that was to be passed on. */
export const refusalWords = (failure: Failure, names: readonly string[] = []) => {
    const t = useTexts(texts);
    const number = refusedNumber(failure);
    if (number) return t.outOfBounds(number.min, number.max);
    const rule = refusedRule(failure);
    if (rule) return t.notToPassOn(names[rule.number - 1] ?? String(rule.number), rule.reason === "unsafe_pack_text");
    const isKnown = Object.hasOwn(t.errors, failure.code);
    if (!isKnown && failure.code.includes("pack")) return t.errors.invalid_pack;
    return wordsFor(failure, t.errors);
};

/** Does what the player asks for, and says above the page why it was refused. */
export const useAttempts = () => {
    const [refused, setRefused] = useState<Failure>();
    const [busy, setBusy] = useState(false);
    const attempt = async <T,>(doing: () => Promise<T>): Promise<T | undefined> => {
        setBusy(true);
        try {
            const done = await doing();
            setRefused(undefined);
            return done;
        } catch (failure) {
            setRefused(failure as Failure);
            return undefined;
        } finally {
            setBusy(false);
        }
    };
    const notice = refused && <Notice tone="bad" text={refusalWords(refused)} dismiss={() => setRefused(undefined)} />;
    return { attempt, busy, refused, notice };
};
