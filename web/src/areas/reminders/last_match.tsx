import type { JSX } from "preact";
import { useState } from "preact/hooks";
import { Await, Button, Notice, Page, Section, State, Switch } from "../../shared/parts";
import { useTexts } from "../../shared/texts";
import { LastLines } from "./last_lines";
import * as texts from "./last_match_texts";
import { ownPlan } from "./plans";
import { useAttempts } from "./refusals";
import { change, library, matchShown, type Snapshot } from "./reminder_library";
import { HeardAgain, LessonsOfMatch } from "./reviewed";
import { reminderName, rulesOf } from "./reminder_names";
import { useReminderTalk } from "./reminder_talk";
import { Dialogue } from "./say";
import { useWhen } from "./when";
import "./reminders.css";

/** Reminders that were made for the match alone. */
const OfTheMatch = ({ snapshot: { session } }: { snapshot: Snapshot }) => {
    const t = useTexts(texts);
    const when = useWhen();
    const { attempt, busy, notice } = useAttempts();
    const [left, setLeft] = useState<readonly string[]>([]); // those that he doesn't want
    const [outcome, setOutcome] = useState<string>();
    const entries = session.entries.filter(({ removed }) => !removed);
    const wanted = entries.filter(({ saved, rule }) => !saved && !left.includes(rule.id)).map(({ rule }) => rule.id);
    const keep = () =>
        attempt(async () => {
            const deckId = await ownPlan(t.ownPlanName);
            return change("batch_save", { ids: wanted, sessionId: session.sessionId, deckId });
        }).then((done) => done && setOutcome(t.outcome(done.items.filter(({ status }) => status !== "failed").length, wanted.length)));
    if (!entries.length) return null;
    return (
        <Section title={t.made} note={session.inGame ? t.keepLater : undefined}>
            {notice}
            {outcome && <Notice tone="info" text={outcome} dismiss={() => setOutcome(undefined)} />}
            <ul class="reminders">
                {entries.map(({ rule, saved }) => (
                    <li key={rule.id} class="reminder">
                        <div>
                            <b>{reminderName(rule)}</b>
                            <small>{when(rule)}</small>
                        </div>
                        {saved ? (
                            <small>{t.kept}</small>
                        ) : (
                            session.postGame && (
                                <Switch
                                    label={rule.name || rule.text}
                                    on={wanted.includes(rule.id)}
                                    change={(on) => setLeft(on ? left.filter((id) => id !== rule.id) : [...left, rule.id])}
                                />
                            )
                        )}
                    </li>
                ))}
            </ul>
            {session.postGame && wanted.length > 0 && (
                <Button main disabled={busy} do={keep}>
                    {t.keep(wanted.length)}
                </Button>
            )}
        </Section>
    );
};

/** How often the player's reminders came. */
const Heard = ({ snapshot }: { snapshot: Snapshot }) => {
    const t = useTexts(texts);
    const rules = rulesOf(snapshot);
    const heard = snapshot.session.counts
        .map((count) => ({ ...count, of: rules.find(({ id }) => id === count.rule) }))
        .filter(({ of, fireCount }) => of && fireCount > 0)
        .sort((one, other) => other.fireCount - one.fireCount);
    if (!heard.length) return <State kind="empty" text={t.nothingHeard} />;
    return (
        <ul class="heard">
            {heard.map(({ of, fireCount, rule }) => (
                <li key={rule}>
                    <span>{reminderName(of!)}</span>
                    <b>{fireCount}</b>
                </li>
            ))}
        </ul>
    );
};

const Failed = ({ snapshot: { session } }: { snapshot: Snapshot }) => {
    const t = useTexts(texts);
    const { attempt, notice } = useAttempts();
    const { sessionId } = session;
    const remove = (failedId: string) => attempt(() => change("remove_failed", { sessionId, failedId }));
    const [finished, setFinished] = useState<string>();
    const talk = useReminderTalk(undefined, () => finished && remove(finished));
    const finish = (failedId: string) => {
        setFinished(failedId);
        return talk.begin("reminders_recover", { sessionId, failedId });
    };
    if (!session.failedDrafts.length && !talk.reply) return null;
    return (
        <Section title={t.failed}>
            {notice}
            {session.failedDrafts.map(({ id, originalText, reason }) => (
                <div key={id} class="reminder">
                    <div>
                        <b>{originalText}</b>
                        <small>{reason}</small>
                    </div>
                    {session.postGame && (
                        <Button disabled={talk.busy} do={() => finish(id)}>
                            {t.finish}
                        </Button>
                    )}
                    {session.postGame && (
                        <button type="button" class="quiet" onClick={() => remove(id)}>
                            {t.forget}
                        </button>
                    )}
                </div>
            ))}
            <Dialogue talk={talk} />
        </Section>
    );
};

/** What became of the reminders in the running match, or in the one that has just ended. */
export default () => {
    const t = useTexts(texts);
    const shown = (part: (snapshot: Snapshot) => JSX.Element) => (
        <Await of={library}>{(snapshot) => part({ ...snapshot, session: matchShown(snapshot.session) })}</Await>
    );
    return (
        <Page layout="side">
            {shown((snapshot) => (
                <>
                    <OfTheMatch snapshot={snapshot} />
                    <Section title={t.heard}>
                        <Heard snapshot={snapshot} />
                    </Section>
                    <LastLines />
                    <LessonsOfMatch snapshot={snapshot} />
                </>
            ))}
            <>
                <HeardAgain />
                {shown((snapshot) => (
                    <Failed snapshot={snapshot} />
                ))}
            </>
        </Page>
    );
};
