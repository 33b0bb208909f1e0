import { roleNames, roles as allRoles } from "../../shared/champion_pool";
import { matchTime } from "../../shared/formats";
import { currentLocale, useTexts } from "../../shared/texts";
import * as conditionTexts from "./condition_texts";
import { describe } from "./condition_words";
import * as texts from "./library_texts";
import type { Rule } from "./reminder_library";

/** When a reminder comes, in words, and to which roles, if it isn't for all. */
export const useWhen = () => {
    const t = useTexts(conditionTexts);
    const { or, after, most } = useTexts(texts);
    const names = useTexts(roleNames);
    return ({ conditions, op, roles = [], delaySec = 0, maxPerGame }: Pick<Rule, "conditions" | "op" | "roles" | "delaySec" | "maxPerGame">) => {
        const forSome = roles.length > 0 && roles.length < allRoles.length && roles.map((role) => names[role]).join(" / ");
        const when = conditions.map((condition) => describe(t, condition)).join(op === "or" ? or : " · ");
        const wait = delaySec > 0 && after(delaySec < 60 ? `${delaySec}${t.units.秒}` : matchTime(delaySec));
        return [forSome, when, wait, maxPerGame && most(maxPerGame)].filter(Boolean).join(" · ");
    };
};

/** What the program tells of a reminder that holds now: it words the moment in Chinese alone. */
export const withMoment = (message: string, rule: Rule | undefined, when: (rule: Rule) => string = useWhen()) =>
    rule && currentLocale() === "en-US" ? `${message} (${when(rule)})` : message;
