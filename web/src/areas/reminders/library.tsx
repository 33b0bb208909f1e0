import { useMemo } from "preact/hooks";
import type { PageProps } from "../../main/area";
import { Await, Button, Page, Picture, Section, State, Switch } from "../../shared/parts";
import { open } from "../../shared/router";
import { useSource } from "../../shared/source";
import { currentLocale, useTexts } from "../../shared/texts";
import { championId, championNamed } from "./champions";
import { Conflicts, useConflicts } from "./conflicts";
import { draftOf, Editor, newRule } from "./editor";
import * as texts from "./library_texts";
import { NotInUse, Plan } from "./plan";
import { createPlan, isEditable, isOn, ownPlan, plansInOrder } from "./plans";
import { useAttempts } from "./refusals";
import { change, type Deck, library, type OfficialPack, type Rule, saveRules, type Snapshot } from "./reminder_library";
import { useReminderTalk } from "./reminder_talk";
import { Say } from "./say";
import "./reminders.css";

const notInUse = "none";
const conflicts = "conflicts";
const planAt = (plan: string) => `/reminders?plan=${plan}`;

const Cover = ({ deck: { coverChampion, championKey, name } }: { deck: Deck }) => {
    const champion = championKey ?? coverChampion;
    const id = champion ? championId(champion) : undefined;
    return <Picture of="champion" id={id ?? 0} name={champion ? championNamed(champion) : name} size={40} />;
};

const PlanRow = ({ snapshot, deck, selected }: { snapshot: Snapshot; deck: Deck; selected: boolean }) => {
    const t = useTexts(texts);
    const { attempt, notice } = useAttempts();
    const count = t.count(deck.rules.length);
    const note = deck.championKey ? `${count} · ${t.withChampion(championNamed(deck.championKey))}` : count;
    return (
        <li>
            <div class="line plan-row" aria-current={selected}>
                <button type="button" onClick={() => open(planAt(deck.id))}>
                    <Cover deck={deck} />
                    <span>
                        <b>{deck.name}</b>
                        <small>{note}</small>
                    </span>
                </button>
                {!deck.championKey && (
                    <Switch
                        label={deck.name}
                        on={isOn(snapshot, deck)}
                        change={(enabled) => void attempt(() => change("apply", { deckId: deck.id, enabled }))}
                    />
                )}
            </div>
            {notice}
        </li>
    );
};

/** The program's own plans that the player doesn't have, or has in an older version. */
const OfficialPlans = ({ snapshot }: { snapshot: Snapshot }) => {
    const t = useTexts(texts);
    const { attempt, busy, notice } = useAttempts();
    const isThere = ({ id, revision }: OfficialPack) =>
        snapshot.library.decks.some(({ source }) => source?.kind === "official" && source.id === id && (source.revision ?? 0) >= revision);
    const packs = snapshot.officialPacks.packs.filter((pack) => !isThere(pack));
    if (!packs.length) return null;
    const locale = currentLocale();
    const install = ({ id, revision }: OfficialPack) =>
        attempt(async () => {
            const { importedDeckId: deckId } = await change("import_official_pack", { packId: id, locale, expectedRevision: revision });
            await change("apply", { deckId, enabled: true }); // he wants to hear it
            open(planAt(deckId));
        });
    return (
        <Section title={t.officialPlans}>
            {notice}
            {packs.map((pack) => (
                <div key={pack.id} class="official-plan">
                    <span>
                        <b>{pack.locales[locale].name}</b>
                        <small>{pack.locales[locale].description}</small>
                    </span>
                    <Button disabled={busy} do={() => install(pack)}>
                        {t.install}
                    </Button>
                </div>
            ))}
        </Section>
    );
};

const Plans = ({ snapshot, selected }: { snapshot: Snapshot; selected?: string }) => {
    const t = useTexts(texts);
    const { attempt, busy, notice } = useAttempts();
    const { looseRules } = snapshot.library;
    const troubles = useConflicts(snapshot).length;
    const make = () => attempt(() => createPlan(t.newPlanName)).then((id) => id && open(planAt(id)));
    return (
        <>
            <Section>
                <ul class="list plans">
                    {plansInOrder(snapshot).map((deck) => (
                        <PlanRow key={deck.id} snapshot={snapshot} deck={deck} selected={deck.id === selected} />
                    ))}
                    {looseRules.length > 0 && (
                        <li>
                            <button type="button" class="line" aria-current={selected === notInUse} onClick={() => open(planAt(notInUse))}>
                                {t.notInUse}
                                <small>{t.count(looseRules.length)}</small>
                            </button>
                        </li>
                    )}
                    {troubles > 0 && (
                        <li>
                            <button type="button" class="line" aria-current={selected === conflicts} onClick={() => open(planAt(conflicts))}>
                                {t.conflicts}
                                <small>{troubles}</small>
                            </button>
                        </li>
                    )}
                </ul>
                {notice}
                <Button disabled={busy} do={make}>
                    {t.newPlan}
                </Button>
            </Section>
            <OfficialPlans snapshot={snapshot} />
        </>
    );
};

const Writing = ({ snapshot, deck, ruleId, text }: { snapshot: Snapshot; deck?: Deck; ruleId: string; text?: string }) => {
    const t = useTexts(texts);
    const isNew = ruleId === "new";
    const made = useMemo(() => newRule(text), [ruleId, text]); // each has an id of its own
    const rules = deck?.rules ?? snapshot.library.looseRules;
    const rule = isNew ? made : rules.find(({ id }) => id === ruleId);
    if (!rule) return <State kind="empty" text={t.ruleGone} />;
    return (
        <Editor
            key={ruleId}
            rule={rule}
            draft={draftOf(ruleId)}
            save={async (written) => {
                // A reminder of no plan would never be heard.
                const target = deck ? deck.id : isNew ? await ownPlan(t.ownPlanName) : null;
                // Whether it is on he says beside it, perhaps since he began to write.
                const changed = (before: Rule) => ({ ...written, enabled: before.enabled });
                return saveRules(target, (now) => (isNew ? [...now, written] : now.map((each) => (each.id === ruleId ? changed(each) : each))));
            }}
        />
    );
};

const Details = ({ snapshot, plan, edit, text }: { snapshot: Snapshot; plan?: string; edit?: string; text?: string }) => {
    const t = useTexts(texts);
    const deck = snapshot.library.decks.find(({ id }) => id === plan);
    const own = deck && isEditable(deck) ? deck : undefined;
    const talk = useReminderTalk(own); // here, as it may make the first plan
    if (edit) return <Writing snapshot={snapshot} deck={own} ruleId={edit} text={text} />;
    if (plan === notInUse) return <NotInUse snapshot={snapshot} />;
    if (plan === conflicts) return <Conflicts snapshot={snapshot} />;
    if (deck) return <Plan key={deck.id} snapshot={snapshot} deck={deck} talk={talk} />;
    return (
        <>
            <Say talk={talk} inMatch={snapshot.session.inGame} />
            <State kind="empty" text={t.noPlan} />
        </>
    );
};

/** The player's reminders: his plans at the left, the reminders of one of them beside. */
export default ({ plan, edit, text }: PageProps) => {
    const t = useTexts(texts);
    const { value: snapshot } = useSource(library);
    const selected = plan ?? (snapshot && plansInOrder(snapshot)[0]?.id);
    return (
        <Page settings="reminders" layout="list">
            <Await of={library} errors={t.errors}>
                {(known) => <Plans snapshot={known} selected={selected} />}
            </Await>
            {snapshot && <Details snapshot={snapshot} plan={selected} edit={edit} text={text} />}
        </Page>
    );
};
