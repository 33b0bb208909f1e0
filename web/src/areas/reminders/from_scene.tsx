import { useLayoutEffect, useState } from "preact/hooks";
import type { Failure } from "../../shared/call";
import { matchTime, number } from "../../shared/formats";
import { Await, Button, Notice, Section, State } from "../../shared/parts";
import { holdsUnsavedText } from "../../shared/router";
import { session } from "../../shared/session";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { draftOf, Editor, newRule } from "./editor";
import * as texts from "./from_scene_texts";
import { ownPlan } from "./plans";
import { type Moment, practise, type Practice } from "./practice";
import { refusalWords } from "./refusals";
import { library, type Rule, saveRules } from "./reminder_library";
import "./reminders.css";

const wordsOf = (t: typeof texts.en, { available, unavailableReason, gameTimes, leadAlertSec, leadSec, anchorWindowCovered }: Practice) => {
    if (!available) return t.reasons[unavailableReason ?? "no_recording"];
    if (leadAlertSec !== null) return t.inTime(matchTime(leadAlertSec), number(leadSec ?? 0));
    const times = (gameTimes ?? []).map(matchTime).join(", ");
    if (!times) return t.silent;
    return anchorWindowCovered === false ? t.notSeen(times) : t.otherTimes(times);
};

/** Tries the reminder as it is written on the match that it comes from. */
const InTime = ({ rule, moment }: { rule: Rule; moment: Moment }) => {
    const t = useTexts(texts);
    const [known, setKnown] = useState<{ of?: Rule; busy?: boolean; said?: string }>({});
    const start = () => {
        setKnown({ busy: true });
        return practise(rule, moment).then(
            (outcome) => setKnown({ of: rule, said: wordsOf(t, outcome) }),
            (refused: Failure) =>
                setKnown({ of: rule, said: (t.errors as Partial<Record<string, string>>)[refused.code] ?? refusalWords(refused) }),
        );
    };
    if (known.busy) return <State kind="loading" text={t.practising} />;
    const isCurrent = JSON.stringify(known.of) === JSON.stringify(rule);
    return (
        <div class="in-time">
            <Button disabled={!rule.text} do={start}>
                {t.practise}
            </Button>
            {isCurrent && <p role="status">{known.said}</p>}
        </div>
    );
};

const earlier = 15;

/** It comes while there is still time to act, at a time that can be read: 13:50 for a death at 14:05. */
const ruleBefore = (second: number): Rule => {
    const rule = newRule();
    const value = Math.max(0, 5 * Math.floor((second - earlier) / 5));
    return { ...rule, conditions: rule.conditions.map((condition) => ({ ...condition, value })) };
};

/** A reminder for the next match, made from a moment of this one. */
export default ({ moment }: { moment: Moment }) => {
    const t = useTexts(texts);
    const [rule, setRule] = useState<Rule>();
    const [isSaved, setSaved] = useState(false);
    const { value: signedIn } = useSource(session);
    const draft = draftOf(JSON.stringify({ ...moment, user: signedIn?.user }));
    useLayoutEffect(() => {
        if (holdsUnsavedText(draft)) setRule(ruleBefore(moment.second)); // he goes on where he was
    }, [draft]);
    useSource(library); // there by the time that he wants to write, so that he can at once
    const save = async (written: Rule) => {
        const { gameId, accountKey } = moment;
        const username = signedIn?.user ?? "";
        const plan = await ownPlan(t.ownPlanName);
        await saveRules(plan, (rules) => [...rules, written], { ruleId: written.id, gameId: String(gameId), accountKey, username });
        setSaved(true);
    };
    if (isSaved) return <Notice tone="info" text={t.saved} dismiss={() => setSaved(false)} />;
    if (!rule)
        return (
            <div class="scene-reminder">
                <Button do={() => setRule(ruleBefore(moment.second))}>{t.remind}</Button>
            </div>
        );
    return (
        <Section title={t.title}>
            <Await of={session}>
                {() => (
                    <Await of={library}>
                        {() => (
                            <Editor key={draft} rule={rule} draft={draft} save={save} leave={() => setRule(undefined)}>
                                {(draft) => <InTime rule={draft} moment={moment} />}
                            </Editor>
                        )}
                    </Await>
                )}
            </Await>
        </Section>
    );
};
