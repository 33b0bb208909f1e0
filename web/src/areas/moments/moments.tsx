import { useLayoutEffect, useState } from "preact/hooks";
import type { PageProps } from "../../main/area";
import { usePlayer } from "../../main/connection";
import type { Failure } from "../../shared/call";
import { wordsFor } from "../../shared/errors";
import { dayAndTime, matchTime } from "../../shared/formats";
import { ask, Button, Failed, List, Notice, Page, Section, State, Switch, Video } from "../../shared/parts";
import { open } from "../../shared/router";
import { session } from "../../shared/session";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { askMoments, type Moment, moments, type Moments } from "./kept_moments";
import "./moments.css";
import * as texts from "./texts";

/** What the player does here gives the new list, or a sentence that says why not. */
const useRequests = ({ scope }: Moments) => {
    const t = useTexts(texts);
    const [failure, setFailure] = useState<Failure>();
    const send = async (action: string, more = {}) => {
        setFailure(undefined);
        const known = moments.known.value!;
        const answer = askMoments(action, { scope, ...more });
        return moments.save(known, () => answer).then(() => true, (error: Failure) => (setFailure(error), false));
    };
    const notice = failure && <Notice tone="warning" text={wordsFor(failure, t.errors)} dismiss={() => setFailure(undefined)} />;
    return { send, notice };
};

const nameOf = ({ kind, outcome }: Moment, t: typeof texts.zh) =>
    outcome?.lane ? `${t.lanes[outcome.lane]} · ${t.kinds[kind]}` : t.kinds[kind];

const fightOf = ({ outcome }: Moment, t: typeof texts.zh) =>
    outcome ? t.fight(outcome.kills, outcome.assists, outcome.died) : "";

const MomentRow = ({ moment }: { moment: Moment }) => {
    const t = useTexts(texts);
    return (
        <div class="kept-moment">
            <b>{nameOf(moment, t)}</b>
            <time>{matchTime(moment.atMs / 1000)}</time>
            <small>{fightOf(moment, t)}</small>
            <small>{dayAndTime(moment.date)}</small>
        </div>
    );
};

const Shown = ({ moment, known }: { moment: Moment; known: Moments }) => {
    const t = useTexts(texts);
    const { send, notice } = useRequests(known);
    const [copied, setCopied] = useState(false);
    const { id, url, start, end, saved, pending, game } = moment;
    const copy = async () => setCopied(await send("copy", { id }));
    const remove = async () => {
        if (await ask({ title: t.deleteTitle, text: t.deleteText, yes: t.delete, danger: true })) await send("delete", { id });
    };
    return (
        <Section title={nameOf(moment, t)} note={fightOf(moment, t)} link={{ text: t.match, do: () => open(`/matches/${game}/players`) }}>
            {url ? <Video url={url} start={start} end={end} /> : <State kind="empty" text={t.gone} />}
            {pending && url && <p class="moment-note">{t.making}</p>}
            {notice}
            {copied && <Notice tone="info" text={t.copied} dismiss={() => setCopied(false)} />}
            <menu class="moment-actions">
                {saved && <Button do={copy}>{t.copy}</Button>}
                {saved && <Button do={() => send("folder", { id })}>{t.folder}</Button>}
                <Button do={remove}>{t.delete}</Button>
            </menu>
        </Section>
    );
};

const Keep = ({ known }: { known: Moments }) => {
    const t = useTexts(texts);
    const { send, notice } = useRequests(known);
    return (
        <>
            <label class="keep-moments">
                {t.keep}
                <Switch label={t.keep} on={known.enabled} change={(enabled) => void send("enable", { enabled, withTracks: true })} />
            </label>
            {notice}
        </>
    );
};

/** What is kept for them is said before anything is. */
const Offer = ({ known }: { known: Moments }) => {
    const t = useTexts(texts);
    const { send, notice } = useRequests(known);
    return (
        <div class="moments-offer">
            <p>{t.offer}</p>
            <p>{t.offerKept}</p>
            <Button main do={() => send("enable", { enabled: true, withTracks: true })}>
                {t.enable}
            </Button>
            {notice}
        </div>
    );
};

/** Why there are none yet. */
const Nothing = ({ known }: { known: Moments }) => {
    const t = useTexts(texts);
    const openRecording = { text: t.openRecording, do: () => open("/settings/recording") };
    if (!known.recording) return <State kind="empty" text={t.videoFirst} action={openRecording} />;
    if (!known.enabled) return <Offer known={known} />;
    return (
        <>
            <State kind="empty" text={t.none} />
            <Keep known={known} />
        </>
    );
};

const Unknown = ({ failure, again }: { failure?: Failure; again: () => unknown }) => {
    const t = useTexts(texts);
    const isSignedIn = !!useSource(session).value?.user;
    if (!failure) return <State kind="loading" />;
    if (failure.code !== "moments_login") return <Failed failure={failure} again={again} errors={t.errors} />;
    if (isSignedIn) return <State kind="client-closed" text={t.openClient} />;
    return <State kind="signed-out" text={t.login} action={{ text: t.account, do: () => open("/settings/account") }} />;
};

/** The player's best moments: reminders that were followed by a fight. */
export default ({ moment: wanted }: PageProps) => {
    const t = useTexts(texts);
    const { value: known, failure, again } = useSource(moments);
    const player = usePlayer();
    useLayoutEffect(() => void again(), [player]);
    if (!known?.items.length)
        return (
            <Page settings="recording">
                {known ? <Nothing known={known} /> : <Unknown failure={failure} again={again} />}
            </Page>
        );
    const { items, limit, enabled } = known;
    const shown = items.find(({ id }) => id === wanted) ?? items[0]!;
    return (
        <Page settings="recording" layout="list">
            <>
                {enabled && items.length >= limit && <Notice tone="info" text={t.full(limit)} />}
                <List
                    items={items}
                    selected={shown.id}
                    row={(moment) => <MomentRow key={moment.id} moment={moment} />}
                    open={({ id }) => open(`/matches/moments?moment=${id}`)}
                />
                <Keep known={known} />
            </>
            <Shown key={shown.id} moment={shown} known={known} />
        </Page>
    );
};
