import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { ask, Button, Notice, OneOf, type Option, Section, State, Switch } from "../../shared/parts";
import { holdsUnsavedText, open, useDraft } from "../../shared/router";
import { currentLocale, useTexts } from "../../shared/texts";
import { championNamed, championOptions } from "./champions";
import { draftOf } from "./editor";
import * as editorTexts from "./editor_texts";
import { withNames } from "./fill_ins";
import * as texts from "./library_texts";
import { TrialOfPack, TrialOfRule, usePackTrial } from "./pack_on_matches";
import { isEditable, isOn, ownPlan } from "./plans";
import { useAttempts } from "./refusals";
import { change, type Deck, question, type Rule, saveRules, type Snapshot, type Template } from "./reminder_library";
import { reminderName, sayTheSame } from "./reminder_names";
import type { ReminderTalk } from "./reminder_talk";
import { Say } from "./say";
import { Silence } from "./silence";
import { useWhen } from "./when";

const nobody = "";

const Reminder = (props: { rule: Rule; marks?: string; open?: () => void; children?: preact.ComponentChildren }) => {
    const { rule, marks } = props;
    const when = useWhen();
    const t = useTexts(editorTexts);
    const content = (
        <>
            <b>
                {reminderName(rule)} {marks && <i>{marks}</i>}
            </b>
            {rule.name && rule.text && !sayTheSame(rule.name, rule.text) && <span>{withNames(rule.text)}</span>}
            <small>{when(rule)}</small>
            {props.open && holdsUnsavedText(draftOf(rule.id)) && <small class="unsaved">{t.notSaved}</small>}
            {rule.enabled && <Silence rule={rule} />}
        </>
    );
    return (
        <li class={`reminder ${rule.enabled ? "" : "off"}`}>
            {props.open ? (
                <button type="button" onClick={props.open}>
                    {content}
                </button>
            ) : (
                <div>{content}</div>
            )}
            {props.children}
        </li>
    );
};

/** What can be done with a reminder, beside editing and switching it. */
const More = ({ snapshot, deck, rule }: { snapshot: Snapshot; deck: Deck; rule: Rule }) => {
    const t = useTexts(texts);
    const { attempt, notice } = useAttempts();
    const isFavourite = snapshot.library.favoriteRuleIds.includes(rule.id);
    const isMastered = deck.masteredRuleIds?.includes(rule.id) ?? false;
    const targets = snapshot.library.decks.filter((other) => other.id !== deck.id && isEditable(other));
    const options: Option[] = [
        { value: "favourite", text: isFavourite ? t.noFavourite : t.favourite },
        { value: "mastered", text: isMastered ? t.notMastered : t.mastered },
        { value: "delete", text: t.deleteReminder },
        ...targets.map(({ id, name }) => ({ value: `to ${id}`, text: name, group: t.moveTo })),
    ];
    const remove = async () => {
        const yes = await ask({ title: t.deleteReminderTitle, text: reminderName(rule), yes: t.delete, danger: true });
        return yes && saveRules(deck.id, (rules) => rules.filter(({ id }) => id !== rule.id));
    };
    const act = (what: string) =>
        void attempt(async () => {
            if (what === "favourite") return change("favorite_rule", { ruleId: rule.id, favorite: !isFavourite });
            if (what === "mastered") return change("set_rule_mastered", { deckId: deck.id, ruleId: rule.id, mastered: !isMastered });
            if (what === "delete") return remove();
            return change("move_rule", { fromDeckId: deck.id, deckId: what.slice("to ".length), ruleId: rule.id });
        });
    return (
        <>
            <OneOf label={t.more} text="⋯" options={options} change={act} />
            {notice}
        </>
    );
};

const marksOf = (snapshot: Snapshot, deck: Deck, { id }: Rule) =>
    [snapshot.library.favoriteRuleIds.includes(id) && "★", deck.masteredRuleIds?.includes(id) && "✓"].filter(Boolean).join(" ");

const Reminders = ({ snapshot, deck }: { snapshot: Snapshot; deck: Deck }) => {
    const t = useTexts(texts);
    const { attempt, notice } = useAttempts();
    const trial = usePackTrial(() => question("export_pack", { deckId: deck.id, metadata: { locale: currentLocale() } }).then(({ code }) => code));
    const canEdit = isEditable(deck);
    const turn = (rule: Rule, enabled: boolean) =>
        void attempt(() => saveRules(deck.id, (rules) => rules.map((each) => (each.id === rule.id ? { ...each, enabled } : each))));
    if (!deck.rules.length) return <State kind="empty" text={t.emptyPlan} />;
    return (
        <>
            {canEdit && (
                <div class="pack-trial">
                    <TrialOfPack {...trial} />
                </div>
            )}
            <ul class="reminders">
                {notice}
                {deck.rules.map((rule) =>
                    canEdit ? (
                        <Reminder key={rule.id} rule={rule} marks={marksOf(snapshot, deck, rule)} open={() => open(`/reminders?plan=${deck.id}&edit=${rule.id}`)}>
                            <More snapshot={snapshot} deck={deck} rule={rule} />
                            <Switch label={reminderName(rule)} on={rule.enabled} change={(on) => turn(rule, on)} />
                            <TrialOfRule rule={rule} {...trial} />
                        </Reminder>
                    ) : (
                        <Reminder key={rule.id} rule={rule} />
                    ),
                )}
            </ul>
        </>
    );
};

const Ideas = ({ snapshot, deck, talk }: { snapshot: Snapshot; deck: Deck; talk: ReminderTalk }) => {
    const t = useTexts(texts);
    const { attempt, busy, notice } = useAttempts();
    const [there, setThere] = useState(false);
    const locale = currentLocale();
    const favourites = snapshot.library.favoriteTemplateIds;
    const inOrder = [...snapshot.templates].sort((one, other) => Number(favourites.includes(other.id)) - Number(favourites.includes(one.id)));
    const add = ({ id, version }: Template) =>
        attempt(() =>
            change("install_template", { deckId: deck.id, templateId: id, templateVersion: version, ruleId: crypto.randomUUID(), locale }),
        ).then((done) => done && setThere(done.alreadyPresent));
    const tryOut = ({ id, version }: Template) => talk.begin("reminders_template", { templateId: id, templateVersion: version, locale });
    return (
        <Section title={t.ideas}>
            {notice}
            {there && <Notice tone="info" text={t.alreadyThere} dismiss={() => setThere(false)} />}
            <ul class="reminders ideas">
                {inOrder.map((template) => {
                    const isFavourite = favourites.includes(template.id);
                    const [name, text] = locale === "en-US" ? [template.nameEn, template.textEn] : [template.nameZh, template.textZh];
                    return (
                        <li key={template.id} class="reminder">
                            <div>
                                <b>{name}</b>
                                {!sayTheSame(name, text) && <small>{text}</small>}
                            </div>
                            <button
                                type="button"
                                class="star"
                                aria-pressed={isFavourite}
                                aria-label={isFavourite ? t.noFavourite : t.favourite}
                                onClick={() => void attempt(() => change("favorite_template", { templateId: template.id, favorite: !isFavourite }))}
                            >
                                {isFavourite ? "★" : "☆"}
                            </button>
                            {snapshot.templateTrialAvailable && (
                                <Button disabled={talk.busy} do={() => tryOut(template)}>
                                    {t.tryOut}
                                </Button>
                            )}
                            <Button disabled={busy} do={() => add(template)}>
                                {t.add}
                            </Button>
                        </li>
                    );
                })}
            </ul>
        </Section>
    );
};

/** Name, champion, place among the others. */
const Head = ({ snapshot, deck }: { snapshot: Snapshot; deck: Deck }) => {
    const t = useTexts(texts);
    const { attempt, notice } = useAttempts();
    const { appliedDeckIds } = snapshot.library;
    const place = appliedDeckIds.indexOf(deck.id);
    const name = useDraft(`plan ${deck.id}`, deck.name);
    const rename = () => {
        const to = name.text.trim() || deck.name;
        name.write(to);
        if (to !== deck.name) void attempt(() => change("rename", { deckId: deck.id, name: to }).then(name.done));
    };
    const latest = useRef(rename);
    latest.current = rename;
    useLayoutEffect(() => {
        rename(); // again, if it couldn't be saved before
        return () => latest.current(); // who leaves the page by a key doesn't leave the field first
    }, []);
    const move = (by: -1 | 1) =>
        void attempt(() =>
            change("reorder", ({ appliedDeckIds: before }) => {
                const deckIds = before.filter((id) => id !== deck.id);
                deckIds.splice(before.indexOf(deck.id) + by, 0, deck.id);
                return { deckIds };
            }),
        );
    const remove = async () => {
        const yes = await ask({ title: t.deletePlanTitle(deck.name), text: t.deletePlanNote(deck.rules.length), yes: t.delete, danger: true });
        if (yes) await attempt(() => change("delete", { deckId: deck.id }).then(() => open("/reminders")));
    };
    const champions = [{ value: nobody, text: t.anyChampion }, ...championOptions()];
    const covers = [{ value: nobody, text: t.noCover }, ...championOptions()];
    return (
        <header class="plan-head">
            {isEditable(deck) ? (
                <input
                    class="plan-name"
                    aria-label={t.planName}
                    maxLength={80}
                    value={name.text}
                    onInput={(event) => name.write(event.currentTarget.value)}
                    onKeyDown={(event) => event.key === "Enter" && event.currentTarget.blur()}
                    onBlur={rename}
                />
            ) : (
                <h2>{deck.name}</h2>
            )}
            <div>
                {isEditable(deck) && (
                    <>
                        <OneOf
                            label={t.champion}
                            text={deck.championKey ? t.withChampion(championNamed(deck.championKey)) : t.anyChampion}
                            options={champions}
                            change={(championKey) => void attempt(() => change("set_deck_champion", { deckId: deck.id, championKey: championKey || null }))}
                        />
                        {!deck.championKey && (
                            <OneOf
                                label={t.cover}
                                text={deck.coverChampion ? t.coverOf(championNamed(deck.coverChampion)) : t.cover}
                                options={covers}
                                change={(coverChampion) => void attempt(() => change("set_deck_cover", { deckId: deck.id, coverChampion: coverChampion || null }))}
                            />
                        )}
                    </>
                )}
                {place > 0 && (
                    <button type="button" class="quiet" onClick={() => move(-1)}>
                        {t.earlier}
                    </button>
                )}
                {place >= 0 && place < appliedDeckIds.length - 1 && (
                    <button type="button" class="quiet" onClick={() => move(1)}>
                        {t.later}
                    </button>
                )}
                {isEditable(deck) && (
                    <button type="button" class="quiet" onClick={() => open(`/reminders/sharing?plan=${deck.id}`)}>
                        {t.share}
                    </button>
                )}
                <button type="button" class="quiet" onClick={remove}>
                    {t.deletePlan}
                </button>
            </div>
            {notice}
        </header>
    );
};

/** One plan with its reminders. */
export const Plan = ({ snapshot, deck, talk }: { snapshot: Snapshot; deck: Deck; talk: ReminderTalk }) => {
    const t = useTexts(texts);
    const { attempt, notice } = useAttempts();
    const canEdit = isEditable(deck);
    return (
        <>
            <Head snapshot={snapshot} deck={deck} />
            {!canEdit && <p class="reminder-note">{t.ofCreator}</p>}
            {!deck.championKey && !isOn(snapshot, deck) && deck.rules.length > 0 && (
                <Notice tone="info" text={t.planIsOff} action={{ text: t.switchOn, do: () => void attempt(() => change("apply", { deckId: deck.id, enabled: true })) }} />
            )}
            {notice}
            <Say talk={talk} plan={canEdit ? deck.id : undefined} inMatch={snapshot.session.inGame} />
            <Reminders snapshot={snapshot} deck={deck} />
            {canEdit && (
                <>
                    <div>
                        <Button do={() => open(`/reminders?plan=${deck.id}&edit=new`)}>
                            {t.newReminder}
                        </Button>
                    </div>
                    <Ideas snapshot={snapshot} deck={deck} talk={talk} />
                </>
            )}
        </>
    );
};

/** Reminders of no plan: they are never heard until they are put into one. */
export const NotInUse = ({ snapshot }: { snapshot: Snapshot }) => {
    const t = useTexts(texts);
    const { attempt, busy, notice } = useAttempts();
    const use = (rule: Rule) =>
        attempt(async () => {
            const deckId = await ownPlan(t.ownPlanName);
            await change("move_rule", { fromDeckId: null, deckId, ruleId: rule.id });
        });
    return (
        <Section title={t.notInUse} note={t.notInUseNote}>
            {notice}
            <ul class="reminders">
                {snapshot.library.looseRules.map((rule) => (
                    <Reminder key={rule.id} rule={rule} open={() => open(`/reminders?plan=none&edit=${rule.id}`)}>
                        <Button disabled={busy} do={() => use(rule)}>
                            {t.use}
                        </Button>
                    </Reminder>
                ))}
            </ul>
        </Section>
    );
};
