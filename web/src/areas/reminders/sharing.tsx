import { useLayoutEffect, useState } from "preact/hooks";
import type { PageProps } from "../../main/area";
import type { Failure } from "../../shared/call";
import { copyText } from "../../shared/copy";
import { ask, Await, Button, OneOf, Page, Section, State } from "../../shared/parts";
import { open, useDraft } from "../../shared/router";
import { currentLocale, useTexts } from "../../shared/texts";
import { ConflictList } from "./conflicts";
import { withNames } from "./fill_ins";
import { TrialOfPack, TrialOfRule, usePackTrial } from "./pack_on_matches";
import { useWhen } from "./when";
import { isEditable, plansInForce } from "./plans";
import { refusalWords, useAttempts } from "./refusals";
import { change, type Conflict, type Deck, library, type Pack, question, type Rule, type Snapshot } from "./reminder_library";
import * as texts from "./sharing_texts";
import "./reminders.css";

interface Preview {
    pack: Pack;
    conflicts: Conflict[];
    replaces?: Deck;
    updates?: Deck;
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

const PackContent = ({ pack, trial }: { pack: Pack; trial: ReturnType<typeof usePackTrial> }) => {
    const when = useWhen();
    return (
        <ul class="reminders">
            {pack.rules.map((rule, index) => (
                <li key={index} class="reminder">
                    <div>
                        <b>{rule.name || withNames(rule.text ?? "")}</b>
                        {rule.name && rule.text && <span>{withNames(rule.text)}</span>}
                        <small>{when(rule as Rule)}</small>
                    </div>
                    <TrialOfRule rule={rule} {...trial} />
                </li>
            ))}
        </ul>
    );
};

const TakeOver = ({ preview, code, snapshot, done }: { preview: Preview; code: string; snapshot: Snapshot; done: () => void }) => {
    const t = useTexts(texts);
    const { attempt, busy, notice } = useAttempts();
    const trial = usePackTrial(code);
    const { pack, conflicts, replaces, updates } = preview;
    const take = async () => {
        if (updates) {
            const yes = await ask({ title: t.updateTitle(updates.name), text: t.updateNote, yes: t.update });
            if (!yes || !(await attempt(() => change("update_pack", { deckId: updates.id, code })))) return;
            done();
            return open(`/reminders?plan=${updates.id}`);
        }
        const yes = !replaces || (await ask({ title: t.replaceTitle(replaces.name), text: t.replaceNote, yes: t.replace, danger: true }));
        const taken = yes && (await attempt(() => change("import_pack", { code })));
        if (!taken) return;
        done();
        open(`/reminders?plan=${taken.importedDeckId}`);
    };
    return (
        <Section title={pack.name}>
            {pack.description && <p class="reminder-note">{pack.description}</p>}
            <PackContent pack={pack} trial={trial} />
            <div class="pack-trial">
                <TrialOfPack {...trial} />
            </div>
            {notice}
            <div class="take-over">
                <Button main disabled={busy} do={take}>
                    {updates ? t.update : replaces ? t.replace : t.take}
                </Button>
                <small>{updates ? t.updates(updates.name) : replaces ? t.replaces(replaces.name) : t.staysOff}</small>
            </div>
            <ConflictList conflicts={conflicts} snapshot={snapshot} />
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
        // What it would renew can't get into its way.
        const others = inForce.filter((id) => id !== found.preview!.updatesDeckId);
        const { preview, conflicts } = others.length < inForce.length ? await beside(others) : found;
        const plan = (wanted: string | null) => snapshot.library.decks.find(({ id }) => id === wanted);
        return { pack: preview!.pack, conflicts, replaces: plan(preview!.replacesDeckId), updates: plan(preview!.updatesDeckId) };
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
