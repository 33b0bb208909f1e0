import { LongChoice, Row, Section, State, Switch } from "../../shared/parts";
import { sources, useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { describe } from "./condition_words";
import * as conditionTexts from "./condition_texts";
import * as texts from "./conflict_texts";
import { withNames } from "./fill_ins";
import { plansInForce } from "./plans";
import { useAttempts } from "./refusals";
import { change, type Conflict, type ConflictOfTwo, type ConflictWithProgram, type Rule, type Snapshot } from "./reminder_library";

const both = "both";

/** What a reminder says, else what it is called. */
const saying = (text: string | null, name: string | null) => (text ? withNames(text) : name);

/** The library has the names in the player's language; a plan that he is only shown isn't in it. */
const planName = ({ library: { decks } }: Snapshot, id: string, name: string) => decks.find((deck) => deck.id === id)?.name ?? name;

const conflictsAmong = sources<string, { conflicts: Conflict[] }>((deckIds) => ({
    ask: "coach_voice_control",
    args: { payload: { op: "reminder_library", action: "pack_conflicts", deckIds: JSON.parse(deckIds) } },
    event: "tarn:coach-reminder-rules-changed",
}));

/**
 * What its makers have put into the program's plans is meant to be heard beside each other, and where two of them say the
 * same at one moment, there is nothing to choose.
 */
const isMeant = (conflict: Conflict, rules: readonly Rule[]) => {
    if (conflict.kind === "builtin" || conflict.kind === "identical") return false;
    if (conflict.kind === "trigger" && conflict.ruleText !== conflict.otherRuleText) return false;
    const isOfficial = (id: string) => !!rules.find((rule) => rule.id === id)?.origin?.startsWith("official:");
    return isOfficial(conflict.rule) && isOfficial(conflict.otherRuleId);
};

/** What gets into each other's way among the plans that can be heard. */
export const useConflicts = (snapshot: Snapshot) => {
    const plans = plansInForce(snapshot);
    const conflicts = useSource(conflictsAmong(JSON.stringify(plans.map(({ id }) => id)))).value?.conflicts ?? [];
    const rules = plans.flatMap((plan) => plan.rules);
    return conflicts.filter((conflict) => !isMeant(conflict, rules));
};

const Choosing = ({ conflict, snapshot }: { conflict: ConflictOfTwo; snapshot: Snapshot }) => {
    const t = useTexts(texts);
    const { attempt, notice } = useAttempts();
    const { triggerKey, choice, rule, otherRuleId } = conflict;
    const options = [
        { value: rule, text: saying(conflict.ruleText, conflict.ruleName) ?? t.unnamed, note: planName(snapshot, conflict.deck, conflict.deckName) },
        { value: otherRuleId, text: saying(conflict.otherRuleText, conflict.otherRuleName) ?? t.unnamed, note: planName(snapshot, conflict.otherDeckId, conflict.otherDeckName) },
        { value: both, text: t.both },
    ];
    const choose = (value: string) =>
        void attempt(() => change("conflict_choices", ({ conflictChoices }) => ({ choices: { ...conflictChoices, [triggerKey]: value } })));
    // Until he chooses, the one whose plan counts first is heard.
    return (
        <>
            <LongChoice label={t.toChoose} value={choice ?? otherRuleId} options={options} change={choose} />
            {notice}
        </>
    );
};

const Builtin = ({ conflict }: { conflict: ConflictWithProgram }) => {
    const t = useTexts(texts);
    const { attempt, notice } = useAttempts();
    const turn = (on: boolean) =>
        void attempt(() =>
            change("conflict_choices", ({ builtinOverrides }) => {
                const others = builtinOverrides.filter((id) => id !== conflict.rule);
                return { builtinOverrides: on ? [...others, conflict.rule] : others };
            }),
        );
    return (
        <>
            <Row label={saying(conflict.ruleText, conflict.ruleName) ?? t.unnamed} note={t.builtins[conflict.builtin]}>
                <Switch on={conflict.choice} change={turn} />
            </Row>
            {notice}
        </>
    );
};

const Pair = ({ conflict, snapshot }: { conflict: ConflictOfTwo; snapshot: Snapshot }) => {
    const t = useTexts(texts);
    return (
        <div class="conflict-pair">
            <p>
                {saying(conflict.ruleText, conflict.ruleName)} <small>{planName(snapshot, conflict.deck, conflict.deckName)}</small>
            </p>
            <p>
                {saying(conflict.otherRuleText, conflict.otherRuleName)} <small>{planName(snapshot, conflict.otherDeckId, conflict.otherDeckName)}</small>
            </p>
            <small>{t.kinds[conflict.kind]}</small>
        </div>
    );
};

const When = ({ conflict }: { conflict: Conflict }) => {
    const t = useTexts(conditionTexts);
    return <p class="reminder-note">{conflict.conditions.map((condition) => describe(t, condition)).join(" · ")}</p>;
};

/** Conflicts in words, with the player's choices. */
export const Conflicts = ({ snapshot }: { snapshot: Snapshot }) => {
    const t = useTexts(texts);
    const conflicts = useConflicts(snapshot);
    if (!conflicts.length) return <State kind="empty" text={t.none} />;
    const builtins = conflicts.filter((each) => each.kind === "builtin");
    const ofTwo = conflicts.filter((each) => each.kind !== "builtin");
    const toChoose = ofTwo.filter((each) => each.kind === "trigger");
    const others = ofTwo.filter((each) => each.kind !== "trigger");
    return (
        <>
            {toChoose.length > 0 && (
                <Section title={t.toChoose} note={t.toChooseNote}>
                    {toChoose.map((conflict) => (
                        <div key={conflict.triggerKey + conflict.rule} class="conflict">
                            <When conflict={conflict} />
                            <Choosing conflict={conflict} snapshot={snapshot} />
                        </div>
                    ))}
                </Section>
            )}
            {builtins.length > 0 && (
                <Section title={t.builtin} note={t.builtinNote}>
                    {builtins.map((conflict) => (
                        <Builtin key={conflict.rule} conflict={conflict} />
                    ))}
                </Section>
            )}
            {others.length > 0 && (
                <Section title={t.alike}>
                    {others.map((conflict) => (
                        <Pair key={conflict.rule + conflict.otherRuleId} conflict={conflict} snapshot={snapshot} />
                    ))}
                </Section>
            )}
        </>
    );
};

/** What a plan that he may take over says beside his own. Its reminders get new ids then, so he can only choose afterwards. */
export const ConflictsAhead = ({ conflicts, snapshot }: { conflicts: readonly Conflict[]; snapshot: Snapshot }) => {
    const t = useTexts(texts);
    if (!conflicts.length) return null;
    const canChoose = conflicts.some(({ kind }) => kind === "trigger" || kind === "builtin");
    return (
        <Section title={t.ahead} note={canChoose ? t.aheadNote : undefined}>
            {conflicts.map((conflict) =>
                conflict.kind === "builtin" ? (
                    <div key={conflict.rule} class="conflict-pair">
                        <p>{saying(conflict.ruleText, conflict.ruleName) ?? t.unnamed}</p>
                        <small>{t.builtins[conflict.builtin]}</small>
                    </div>
                ) : (
                    <Pair key={conflict.rule + conflict.otherRuleId} conflict={conflict} snapshot={snapshot} />
                ),
            )}
        </Section>
    );
};
