import { useLayoutEffect, useState } from "preact/hooks";
import type { PageProps } from "../../main/area";
import type { Failure } from "../../shared/call";
import { copyText } from "../../shared/copy";
import { Await, Button, Notice, OneOf, Page, Section, State } from "../../shared/parts";
import { open, useDraft } from "../../shared/router";
import { currentLocale, useTexts } from "../../shared/texts";
import { ConflictsAhead } from "./conflicts";
import { withNames } from "./fill_ins";
import { TrialOfPack, TrialOfRule, usePackTrial } from "./pack_on_matches";
import { useWhen } from "./when";
import { changesOf, type WordsOf } from "./pack_changes";
import { isEditable, plansInForce } from "./plans";
import { refusalWords, useAttempts } from "./refusals";
import { change, type Conflict, type Deck, library, type Pack, question, type Rule, type Snapshot } from "./reminder_library";
import { reminderName, sayTheSame } from "./reminder_names";
import * as texts from "./sharing_texts";
import "./reminders.css";

interface Preview {
    pack: Pack;
    conflicts: Conflict[];
    /** The plan that it says to be another version of. */
    earlier?: Deck;
}

/** Asks about what is in `of` after a short rest, since the player may still be typing. */
const useAnswer = <T,>(of: string, asking: (of: string) => Promise<T>) => {
    const [known, setKnown] = useState<{ answer?: T; refused?: Failure }>({});
    useLayoutEffect(() => {
        setKnown({});
        if (!of) return;
        let wanted = true;
        const timer = setTimeout(() => {
            asking(of).then(
                (answer) => wanted && setKnown({ answer }),
                (refused) => wanted && setKnown({ refused }),
            );
        }, 150);
        return () => {
            wanted = false;
            clearTimeout(timer);
        };
    }, [of]);
    return known;
};

/** What a reminder says in each of its situations, and when. */
const useWords = (): WordsOf => {
    const when = useWhen();
    return (rule) =>
        [rule, ...(rule.branches ?? [])].map((each) =>
            [withNames(each.text ?? ""), each.teachingSubtitle as string | undefined, when(each as Rule)].filter(Boolean).join(" · "),
        );
};

const PackContent = ({ pack, earlier, trial }: Pick<Preview, "pack" | "earlier"> & { trial: ReturnType<typeof usePackTrial> }) => {
    const t = useTexts(texts);
    const when = useWhen();
    const words = useWords();
    const { before, gone } = changesOf(pack, earlier?.rules ?? [], words);
    const Difference = ({ rule }: { rule: Partial<Rule> }) => {
        const old = before.get(rule);
        if (!earlier || old === undefined) return null;
        return <small class="pack-change">{old ? t.before(old.join(" | ")) : t.isNew}</small>;
    };
    return (
        <>
            <ul class="reminders">
                {pack.rules.map((rule, index) => (
                    <li key={index} class="reminder">
                        <div>
                            <b>{reminderName(rule)}</b>
                            {rule.name && rule.text && !sayTheSame(rule.name, rule.text) && <span>{withNames(rule.text)}</span>}
                            <small>{when(rule as Rule)}</small>
                            {rule.branches?.map((situation) => <small key={situation.id}>{words(situation)[0]}</small>)}
                            <Difference rule={rule} />
                        </div>
                        <TrialOfRule rule={rule} {...trial} />
                    </li>
                ))}
            </ul>
            {earlier && gone.length > 0 && <p class="reminder-note">{t.gone(earlier.name, gone.map(reminderName).join(" | "))}</p>}
        </>
    );
};

/** Nothing proves who wrote a code: what says to be a creator's plan would else take that one's place. */
const ofNobody = ({ source, ...pack }: Pack): Pack => pack;

const TakeOver = ({ preview, code, snapshot, done }: { preview: Preview; code: string; snapshot: Snapshot; done: () => void }) => {
    const t = useTexts(texts);
    const { attempt, busy, notice } = useAttempts();
    const trial = usePackTrial(code);
    const { pack, conflicts, earlier } = preview;
    const take = async () => {
        const isCreators = pack.source?.kind === "creator_pack";
        const taken = await attempt(() => change("import_pack", isCreators ? { item: ofNobody(pack) } : { code }));
        if (!taken) return;
        done();
        open(`/reminders?plan=${taken.importedDeckId}`);
    };
    return (
        <Section title={pack.name}>
            {pack.description && <p class="reminder-note">{pack.description}</p>}
            {earlier && <Notice tone="warning" text={t.claims(earlier.name)} />}
            <PackContent pack={pack} earlier={earlier} trial={trial} />
            <div class="pack-trial">
                <TrialOfPack {...trial} />
            </div>
            {notice}
            <div class="take-over">
                <Button main disabled={busy} do={take}>
                    {t.take}
                </Button>
                <small>{t.whenOn}</small>
            </div>
            <ConflictsAhead conflicts={conflicts} snapshot={snapshot} />
        </Section>
    );
};

const Paste = ({ snapshot }: { snapshot: Snapshot }) => {
    const t = useTexts(texts);
    const { text, write, done } = useDraft("shared plan");
    const code = text.trim();
    const { answer, refused } = useAnswer(code, async (pasted): Promise<Preview> => {
        const beside = (deckIds: string[]) => question("pack_conflicts", { deckIds, code: pasted, item: true });
        const inForce = plansInForce(snapshot).map(({ id }) => id);
        const found = await beside(inForce);
        const earlierId = found.preview!.updatesDeckId ?? found.preview!.replacesDeckId;
        // He will use one of the two.
        const others = inForce.filter((id) => id !== earlierId);
        const { preview, conflicts } = others.length < inForce.length ? await beside(others) : found;
        // What his own plans have against each other stands beside them.
        const own = conflicts.filter(({ deck }) => !others.includes(deck));
        return { pack: preview!.pack, conflicts: own, earlier: snapshot.library.decks.find(({ id }) => id === earlierId) };
    });
    return (
        <>
            <Section title={t.pasteTitle}>
                <textarea
                    class="field share-code"
                    rows={3}
                    placeholder={t.pasteHint}
                    aria-label={t.pasteTitle}
                    value={text}
                    onInput={(event) => write(event.currentTarget.value)}
                />
                {refused && <State kind="failed" text={refusalWords(refused)} />}
            </Section>
            {answer && (
                <TakeOver
                    preview={answer}
                    code={code}
                    snapshot={snapshot}
                    done={() => {
                        done();
                        write("");
                    }}
                />
            )}
        </>
    );
};

const Code = ({ deck }: { deck: Deck }) => {
    const t = useTexts(texts);
    const [copied, setCopied] = useState<boolean>();
    const { answer, refused } = useAnswer(deck.id, (deckId) => question("export_pack", { deckId, metadata: { locale: currentLocale() } }));
    const names = deck.rules.map(({ name, text }) => name || text);
    if (refused) return <State kind="failed" text={refusalWords(refused, names)} />;
    if (!answer) return <State kind="loading" />;
    return (
        <>
            <textarea class="field share-code" rows={4} readOnly aria-label={t.code} value={answer.code} />
            <Button main={false} do={() => setCopied(copyText(answer.code))}>
                {copied ? t.copied : t.copy}
            </Button>
            {copied === false && <small class="failed">{t.copyFailed}</small>}
        </>
    );
};

const PassOn = ({ snapshot, plan }: { snapshot: Snapshot; plan?: string }) => {
    const t = useTexts(texts);
    const plans = snapshot.library.decks.filter((deck) => isEditable(deck) && deck.rules.length > 0);
    const deck = plans.find(({ id }) => id === plan);
    if (!plans.length) return <State kind="empty" text={t.nothingToPassOn} />;
    return (
        <div class="pass-on">
            <OneOf
                button
                label={t.choosePlan}
                value={deck?.id}
                text={deck?.name ?? t.choosePlan}
                options={plans.map(({ id, name }) => ({ value: id, text: name }))}
                change={(id) => open(`/reminders/sharing?plan=${id}`)}
            />
            {deck && <Code key={deck.id} deck={deck} />}
        </div>
    );
};

/** Plans from others, and the player's own for them. */
export default ({ plan }: PageProps) => {
    const t = useTexts(texts);
    return (
        <Page layout="side">
            <Await of={library}>{(snapshot) => <Paste snapshot={snapshot} />}</Await>
            <Section title={t.passOn}>
                <Await of={library}>{(snapshot) => <PassOn snapshot={snapshot} plan={plan} />}</Await>
            </Section>
        </Page>
    );
};
