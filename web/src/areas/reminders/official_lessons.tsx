import { useState } from "preact/hooks";
import { Failure } from "../../shared/call";
import { Await, Failed, Notice, OneOf, Picture, Section, State, Switch } from "../../shared/parts";
import { session } from "../../shared/session";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { championId, championNamed, championOptions } from "./champions";
import * as editorTexts from "./editor_texts";
import * as texts from "./lesson_texts";
import { catalog, isOfficial, type MatchUp, nameOf, selectionFor } from "./lesson_books";
import { useAttempts } from "./refusals";
import { change, type Role, type Rule, type Snapshot } from "./reminder_library";

const general = "general";

const opponentOf = ({ championBook: { laneOpponent, opponentClass } = {} }: Rule, t: typeof texts.zh) =>
    laneOpponent ? championNamed(laneOpponent) : ((opponentClass && t.classes[opponentClass]) ?? t.anybody);

const Card = ({ card, on }: { card: Rule; on: boolean }) => {
    const t = useTexts(texts);
    const { attempt, notice } = useAttempts();
    const [isOpen, setOpen] = useState(false);
    const name = nameOf(card, t);
    const lines = card.branches ?? [];
    return (
        <li class={`reminder lesson ${on ? "" : "off"}`}>
            <button type="button" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
                <b>{name}</b>
                <small>
                    {t.against.trim()} {opponentOf(card, t)} · {t.lines(lines.length)}
                </small>
            </button>
            <Switch label={name} on={on} change={(enabled) => void attempt(() => change("set_builtin_teaching_enabled", { cardId: card.id, enabled }))} />
            {notice}
            {isOpen && (
                <ol class="lesson-sentences">
                    {lines.map(({ id, text, teachingSubtitle, speak }) => (
                        <li key={id}>
                            {teachingSubtitle ?? text}
                            {speak === false && <small>{t.shownOnly}</small>}
                        </li>
                    ))}
                </ol>
            )}
        </li>
    );
};

const Cards = ({ cards, off }: { cards: readonly Rule[]; off: readonly string[] }) => {
    const t = useTexts(texts);
    const championOf = ({ championBook }: Rule) => championBook?.ownChampion?.toLowerCase() ?? general;
    const named = (champion: string) => (champion === general ? t.general : championNamed(champion));
    const champions = [...new Set(cards.map(championOf))];
    const [chosen, choose] = useState<string>();
    const champion = chosen && champions.includes(chosen) ? chosen : champions[0]!;
    return (
        <>
            <header class="lesson-book">
                {champion !== general && <Picture of="champion" id={championId(champion) ?? 0} name={named(champion)} size={32} />}
                <h3>{named(champion)}</h3>
                {champions.length > 1 && (
                    <OneOf button label={t.otherChampion} text={t.otherChampion} options={champions.map((value) => ({ value, text: named(value) }))} change={choose} />
                )}
            </header>
            <ul class="reminders">
                {cards
                    .filter((card) => championOf(card) === champion)
                    .map((card) => (
                        <Card key={card.id} card={card} on={!off.includes(card.id)} />
                    ))}
            </ul>
        </>
    );
};

/** The program's own lessons, by champion. */
export const OfficialLessons = ({ library }: Snapshot) => {
    const t = useTexts(texts);
    const { value: user } = useSource(session);
    return (
        <Section title={t.official} note={t.toRead}>
            {user === null ? (
                <Failed failure={new Failure("auth_required")} again={session.again} />
            ) : (
                <Await of={catalog}>
                    {({ cards, catalogUnavailable, catalogNotOffered }) => {
                        if (catalogNotOffered) return <State kind="empty" text={t.notOffered} />;
                        if (catalogUnavailable) return <State kind="failed" text={t.unavailable} action={{ text: t.tryAgain, do: catalog.again }} />;
                        const official = cards.filter(isOfficial);
                        if (!official.length) return <State kind="empty" text={t.noOfficial} />;
                        return <Cards cards={official} off={library.disabledBuiltinTeachingCards ?? []} />;
                    }}
                </Await>
            )}
        </Section>
    );
};

const Told = ({ matchUp }: { matchUp: MatchUp }) => {
    const t = useTexts(texts);
    const { value } = useSource(catalog);
    const names = new Map(value?.cards.map((card) => [card.id, nameOf(card, t)]));
    const list = (ids: readonly string[]) => (
        <ul class="told-lessons">
            {ids.map((id) => (
                <li key={id}>{names.get(id) ?? t.opening}</li>
            ))}
        </ul>
    );
    return (
        <Await of={selectionFor(matchUp)}>
            {({ selected, overridden, catalogUnavailable, catalogNotOffered }) => (
                <>
                    {catalogUnavailable && !catalogNotOffered && <Notice tone="warning" text={t.unavailable} />}
                    {selected.length ? list(selected) : <p class="reminder-note">{t.nothingTold}</p>}
                    {overridden.length > 0 && (
                        <>
                            <p class="reminder-note">{t.givingWay}</p>
                            {list(overridden)}
                        </>
                    )}
                </>
            )}
        </Await>
    );
};

/** Which lessons the player would hear in a match-up, where there are any. */
export const TryMatchUp = () => {
    const t = useTexts(texts);
    const { value: known } = useSource(catalog);
    const { roleNames } = useTexts(editorTexts);
    const [matchUp, set] = useState<MatchUp>({ bookId: "", opponent: "", role: "MID" });
    const { bookId, opponent, role } = matchUp;
    if (!known?.cards.some(({ championBook }) => championBook)) return null;
    const pick = (key: "bookId" | "opponent", label: string, other: string) => (
        <OneOf
            button
            label={label}
            text={matchUp[key] ? championNamed(matchUp[key]) : label}
            options={championOptions().filter(({ value }) => value !== other)}
            change={(champion) => set({ ...matchUp, [key]: champion })}
        />
    );
    return (
        <Section title={t.tryMatchUp}>
            <p class="lesson-match-up">
                {pick("bookId", t.mine, opponent)}
                {pick("opponent", t.theirs, bookId)}
                <OneOf
                    button
                    label={t.role}
                    value={role}
                    options={Object.entries(roleNames).map(([value, text]) => ({ value, text }))}
                    change={(to) => set({ ...matchUp, role: to as Role })}
                />
            </p>
            {bookId && opponent && <Told matchUp={matchUp} />}
        </Section>
    );
};
