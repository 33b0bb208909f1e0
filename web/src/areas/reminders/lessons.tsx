import { useState } from "preact/hooks";
import { ask, Await, Button, OneOf, Page, Picture, Section, State, Switch } from "../../shared/parts";
import { holdsUnsavedText, open, useDraft } from "../../shared/router";
import { useTexts } from "../../shared/texts";
import { championId, championNamed, championOptions } from "./champions";
import * as editorTexts from "./editor_texts";
import * as texts from "./lesson_texts";
import { OfficialLessons, TryMatchUp } from "./official_lessons";
import { useAttempts } from "./refusals";
import { change, type ChampionBook, type Deck, library, type Rule, type Snapshot } from "./reminder_library";
import "./reminders.css";

const general = "general";
const anybody = "";

interface Lesson {
    deckId: string | null;
    deck?: Deck;
    rule: Rule;
}

const lessonsIn = ({ library: { decks, looseRules } }: Snapshot): Lesson[] =>
    [...decks.flatMap((deck) => deck.rules.map((rule) => ({ deckId: deck.id, deck, rule }))), ...looseRules.map((rule) => ({ deckId: null, rule }))].filter(
        ({ rule }) => rule.teachingOrigin === "imported" && rule.championBook,
    );

/** By the player's champion; those for all champions come last. */
const booksOf = (lessons: readonly Lesson[]) => {
    const books = new Map<string, Lesson[]>();
    for (const lesson of lessons) {
        const champion = lesson.rule.championBook!.ownChampion ?? general;
        books.set(champion, [...(books.get(champion) ?? []), lesson]);
    }
    return [...books].sort(([one], [other]) => Number(one === general) - Number(other === general));
};

interface Line {
    id: string;
    subtitle: string;
    spoken: string | null;
}

const linesOf = ({ branches = [] }: Rule): Line[] =>
    branches.map(({ id, text, teachingSubtitle, speak }) => ({ id, subtitle: teachingSubtitle ?? text, spoken: speak === false ? null : text }));

/** Nobody can follow a longer one while he plays. What the lesson said before stays allowed. */
const longestSaid = 40;
const isTooLongToSay = ({ spoken }: Line, before?: Line) => spoken !== null && spoken !== before?.spoken && [...spoken.trim()].length > longestSaid;

const draftOf = ({ id }: Rule) => `lesson ${id}`;

const Lines = ({ lesson, close }: { lesson: Lesson; close: () => void }) => {
    const t = useTexts(texts);
    const { notSaved } = useTexts(editorTexts);
    const { rule, deckId } = lesson;
    const { attempt, busy, notice } = useAttempts();
    const before = linesOf(rule);
    const draft = useDraft(draftOf(rule), JSON.stringify(before));
    const written = JSON.parse(draft.text) as Line[];
    const lines = before.map((line, index) => (written[index]?.id === line.id ? written[index] : line)); // there may be others by now
    const write = (index: number, to: Partial<Line>) =>
        draft.write(JSON.stringify(lines.map((line, at) => (at === index ? { ...line, ...to } : line))));
    const leave = () => {
        draft.done();
        close();
    };
    const save = () => attempt(() => change("edit_teaching_card", { deckId, ruleId: rule.id, championBook: rule.championBook!, lines }).then(leave));
    return (
        <div class="lesson-lines">
            {notice}
            {lines.map((line, index) => {
                const { id, subtitle, spoken } = line;
                if (rule.branches![index]!.teachingPanelOnly) return null;
                return (
                    <div key={id}>
                        <input
                            class="field"
                            maxLength={180}
                            aria-label={t.subtitle}
                            value={subtitle}
                            onInput={({ currentTarget: { value } }) => write(index, { subtitle: value, ...(spoken === subtitle && { spoken: value }) })}
                        />
                        <Switch label={t.speak} on={spoken !== null} change={(on) => write(index, { spoken: on ? subtitle : null })} />
                        <small>{isTooLongToSay(line, before[index]) ? t.tooLongToSay(longestSaid) : t.speak}</small>
                    </div>
                );
            })}
            <menu>
                <Button main disabled={busy || lines.some((line, index) => isTooLongToSay(line, before[index]))} do={save}>
                    {t.save}
                </Button>
                <Button do={leave}>{t.cancel}</Button>
                {draft.isChanged && <small>{notSaved}</small>}
            </menu>
        </div>
    );
};

const MatchUp = ({ lesson, set }: { lesson: Lesson; set: (book: ChampionBook) => void }) => {
    const t = useTexts(texts);
    const book = lesson.rule.championBook!;
    const { ownChampion, laneOpponent, opponentClass } = book;
    const champions = championOptions();
    const orAnybody = [{ value: anybody, text: t.anybody }, ...champions];
    const named = (key?: string) => (key ? championNamed(key) : t.anybody);
    const change = (to: ChampionBook) => set(Object.fromEntries(Object.entries({ ...book, ...to }).filter(([, value]) => value)));
    // Only a champion's lesson can be about an opponent.
    const mine = laneOpponent || opponentClass ? champions : orAnybody;
    return (
        <small class="match-up">
            <OneOf label={t.mine} text={named(ownChampion)} options={mine} change={(own) => change({ ownChampion: own })} />
            {t.against}
            {ownChampion && !opponentClass ? (
                <OneOf label={t.theirs} text={named(laneOpponent)} options={orAnybody} change={(opponent) => change({ laneOpponent: opponent })} />
            ) : (
                (opponentClass && t.classes[opponentClass]) ?? t.anybody
            )}
        </small>
    );
};

const LessonRow = ({ lesson }: { lesson: Lesson }) => {
    const t = useTexts(texts);
    const { notSaved } = useTexts(editorTexts);
    const { attempt, notice } = useAttempts();
    const [isOpen, setOpen] = useState(false);
    const { rule, deckId, deck } = lesson;
    const at = { deckId, ruleId: rule.id };
    const canEdit = deck?.source?.kind !== "creator_pack";
    const remove = async () => {
        const yes = await ask({ title: t.deleteTitle, text: rule.name ?? rule.text, yes: t.delete, danger: true });
        if (yes) await attempt(() => change("delete_teaching_card", at));
    };
    return (
        <li class={`reminder lesson ${rule.enabled ? "" : "off"}`}>
            <div>
                <b>{rule.name || rule.text}</b>
                {canEdit && <MatchUp lesson={lesson} set={(championBook) => void attempt(() => change("set_teaching_card_book", { ...at, championBook }))} />}
                <small>{t.lines(rule.branches?.length ?? 0)}</small>
                {!isOpen && holdsUnsavedText(draftOf(rule)) && <small class="unsaved">{notSaved}</small>}
            </div>
            {canEdit && (
                <>
                    <button type="button" class="quiet" onClick={() => setOpen(!isOpen)}>
                        {t.edit}
                    </button>
                    <button type="button" class="quiet" onClick={remove}>
                        {t.delete}
                    </button>
                </>
            )}
            <Switch label={rule.name || rule.text} on={rule.enabled} change={(enabled) => void attempt(() => change("set_teaching_card_enabled", { ...at, enabled }))} />
            {notice}
            {isOpen && <Lines lesson={lesson} close={() => setOpen(false)} />}
        </li>
    );
};

const Book = ({ champion, lessons, snapshot }: { champion: string; lessons: readonly Lesson[]; snapshot: Snapshot }) => {
    const t = useTexts(texts);
    const { attempt, notice } = useAttempts();
    const name = champion === general ? t.general : championNamed(champion);
    const on = !snapshot.library.disabledChampionBooks?.includes(champion);
    return (
        <Section>
            <header class="lesson-book">
                {champion !== general && <Picture of="champion" id={championId(champion) ?? 0} name={name} size={32} />}
                <h2>{name}</h2>
                <Switch label={name} on={on} change={(enabled) => void attempt(() => change("set_champion_book_enabled", { bookId: champion, enabled }))} />
            </header>
            {notice}
            <ul class="reminders">
                {lessons.map((lesson) => (
                    <LessonRow key={lesson.rule.id} lesson={lesson} />
                ))}
            </ul>
        </Section>
    );
};

/** Lessons that the player has taken over, by champion. */
const OwnLessons = ({ snapshot }: { snapshot: Snapshot }) => {
    const t = useTexts(texts);
    const books = booksOf(lessonsIn(snapshot));
    if (!books.length)
        return (
            <Section title={t.own}>
                <State kind="empty" text={t.none} action={{ text: t.takeOver, do: () => open("/reminders/sharing") }} />
            </Section>
        );
    return (
        <>
            {books.map(([champion, lessons]) => (
                <Book key={champion} champion={champion} lessons={lessons} snapshot={snapshot} />
            ))}
        </>
    );
};

/** Lessons about champions: the player's own and those of the program. */
export default () => {
    const t = useTexts(texts);
    return (
        <Page layout="side">
            <Await of={library}>
                {(snapshot) => (
                    <>
                        <OwnLessons snapshot={snapshot} />
                        <OfficialLessons {...snapshot} />
                    </>
                )}
            </Await>
            <>
                <TryMatchUp />
                <Section title={t.about}>
                    <p class="reminder-note">{t.aboutText}</p>
                </Section>
            </>
        </Page>
    );
};
