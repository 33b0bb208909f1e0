import { useLayoutEffect } from "preact/hooks";
import type { PageProps } from "../../main/area";
import { readReview } from "../../postgame/review";
import { matchTime, number, percent, signed } from "../../shared/formats";
import { Button, Failed, List, Page, Player, Section, State, Table, TimeChart } from "../../shared/parts";
import { open } from "../../shared/router";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { useMatchTitle } from "../matches/match_title";
import { tellReviewRead } from "../telemetry/sent_matches";
import { bothInLane, championOf, codeOf, deathsOf, type Facts, goldOf, hasLanes, matchFacts, momentsOf, type Payload, performanceInputs, playersOf, selfOf } from "./facts";
import { comparison, valueText } from "./performance";
import { requestReview, reviewsOffered, storedReview, tellUnread, type Tier, useRequest } from "./reviews";
import "./review.css";
import { ShareCard } from "./share_card";
import { RatedTasks, Taught } from "./taught_sections";
import * as texts from "./texts";
import { useEventWords } from "./words";

const Text = ({ review }: { review: unknown }) => {
    const t = useTexts(texts);
    const { title, others, ...told } = readReview(review);
    useLayoutEffect(tellReviewRead, []);
    return (
        <article class="review-text">
            {title && <h3>{title}</h3>}
            {(["praise", "issue", "focus"] as const).map(
                (part) =>
                    told[part] && (
                        <p class={part}>
                            <small>{t[part]}</small>
                            {told[part]}
                        </p>
                    ),
            )}
            {others.map((line) => (
                <p>{line}</p>
            ))}
        </article>
    );
};

/** The coach's review, or the way to one. */
const Review = ({ id }: { id: string }) => {
    const t = useTexts(texts);
    const { value: stored, failure, again } = useSource(storedReview(id));
    const { value: isOffered } = useSource(reviewsOffered);
    const request = useRequest(id);
    useLayoutEffect(() => {
        if (failure) tellUnread(failure);
    }, [failure]);
    if (!stored) return failure ? <Failed failure={failure} again={again} errors={t.errors} /> : <State kind="loading" />;
    const best = stored.data;
    const make = (tier: Tier) => void requestReview(id, tier);
    const isWriting = request && !request.failure;
    if (isOffered === false && !isWriting) return best ? <Text review={best.data} /> : <p class="soft">{t.noService}</p>;
    return (
        <>
            {best ? <Text review={best.data} /> : !isWriting && !request?.failure && <p class="soft">{t.none}</p>}
            {stored.waitsForRoom && <p role="status">{t.waitsForRoom}</p>}
            {isWriting && <p role="status">{request.tier === "deep" ? t.writingDeep : t.writing}</p>}
            {request?.failure && <Failed failure={request.failure} again={() => make(request.tier)} errors={t.errors} />}
            {isOffered && !isWriting && !request?.failure && (
                <div class="review-buttons">
                    {!best && (
                        <Button main do={() => make("basic")}>
                            {t.make}
                        </Button>
                    )}
                    {best?.tier !== "deep" && <Button do={() => make("deep")}>{t.makeDeep}</Button>}
                    {best?.tier === "deep" && <Button do={() => make("deep")}>{t.again}</Button>}
                </div>
            )}
        </>
    );
};

/** What came of the match, where nobody has told what happened when. */
const Numbers = ({ payload }: { payload: Payload }) => {
    const t = useTexts(texts);
    const rows = bothInLane(payload);
    type Row = (typeof rows)[number];
    const column = (name: string, of: (row: Row) => string) => ({ name, number: true, of });
    if (!rows.length) return null;
    return (
        <Section title={t.numbers}>
            <Table
                rows={rows}
                columns={[
                    { name: "", of: ({ player }) => <Player small champion={{ id: player.championId, name: championOf(player) || t.somebody }} /> },
                    column(t.columns.score, ({ scoreboard: { kills, deaths, assists } }) => `${kills} / ${deaths} / ${assists}`),
                    column(t.columns.minions, ({ economy }) => number(economy.cs)),
                    column(t.columns.gold, ({ economy }) => number(economy.gold_earned ?? 0)),
                    column(t.columns.damage, ({ combat }) => number(combat?.damage.dealt_to_champions ?? 0)),
                ]}
            />
        </Section>
    );
};

const Moments = ({ payload }: { payload: Payload }) => {
    const t = useTexts(texts);
    const words = useEventWords(payload);
    const moments = momentsOf(payload).filter(words);
    if (!moments.length) return <Numbers payload={payload} />;
    return (
        <Section title={t.moments}>
            <List
                items={moments}
                row={(event) => (
                    <span key={event.id} class="review-moment">
                        <time>{matchTime(event.t)}</time>
                        {words(event)}
                    </span>
                )}
                open={({ t: time }) => open(`/matches/${payload.core.match.game_id}/scenes?at=${Math.floor(time)}`)}
            />
        </Section>
    );
};

const Trends = ({ facts }: { facts: Facts }) => {
    const t = useTexts(texts);
    const { payload } = facts;
    const gold = goldOf(payload);
    const chance = (payload.postgame_win_trend ?? []).map(({ t: time, p = 0 }) => [time, p] as const);
    const { duration_s: length } = payload.core.match;
    const deaths = deathsOf(facts);
    if (gold.length < 2 && chance.length < 2) return null;
    return (
        <Section title={t.trends}>
            {gold.length > 1 && <TimeChart lines={[{ name: t.gold, tone: "accent", points: gold }]} length={length} marks={deaths} format={signed} />}
            {chance.length > 1 && <TimeChart lines={[{ name: t.chance, tone: "info", points: chance }]} length={length} marks={deaths} format={percent} />}
        </Section>
    );
};

const Players = ({ payload }: { payload: Payload }) => {
    const t = useTexts(texts);
    const numbers = new Map(payload.postgame_authority.players.map((player) => [player.participant_id, player]));
    return (
        <Section title={t.players}>
            <List
                items={playersOf(payload)}
                above={(player, before) => before && before.team !== player.team && <hr />}
                row={(player) => {
                    const { kills, deaths, assists } = numbers.get(player.participantId)?.scoreboard ?? {};
                    const name = championOf(player) || t.somebody;
                    return (
                        <span key={player.slot} class={`reviewed ${player.is_focus_player ? "self" : ""}`}>
                            <Player small champion={{ id: player.championId, name }} />
                            {kills !== undefined && <span>{`${kills} / ${deaths} / ${assists}`}</span>}
                        </span>
                    );
                }}
            />
        </Section>
    );
};

const Comparison = ({ id }: { id: string }) => {
    const t = useTexts(texts);
    const { value } = useSource(performanceInputs(id));
    const compared = value ? comparison(value) : [];
    if (!compared.length) return null;
    return (
        <Section title={t.compare} note={t.compared(compared[0]!.matches)}>
            <dl class="compared">
                {compared.map(({ measure, now, usual }) => (
                    <div>
                        <dt>{t.measures[measure]}</dt>
                        <dd>
                            <b>{valueText(measure, now)}</b>
                            <small>{t.usual(valueText(measure, usual))}</small>
                        </dd>
                    </div>
                ))}
            </dl>
        </Section>
    );
};

const Missing = ({ facts }: { facts: Facts }) => {
    const t = useTexts(texts);
    const { warnings } = facts.payload.core.quality;
    const parts = [
        facts.settlementOnly && t.missingParts.official,
        !facts.settlementOnly && warnings.includes("timeline_unavailable") && t.missingParts.timeline,
        !facts.settlementOnly && !facts.sceneIndexReady && !facts.videoReady && t.missingParts[facts.segments?.length ? "video" : "recording"],
        warnings.includes("focus_role_below_quality_gate") && hasLanes(facts.payload) && t.missingParts.role,
    ].filter(Boolean);
    if (!parts.length) return null;
    return (
        <Section title={t.missing}>
            {parts.map((part) => (
                <p class="soft">{part}</p>
            ))}
        </Section>
    );
};

/** What can be learned from one match: the coach's words, and all that the program knows by itself. */
export default ({ id = "" }: PageProps) => {
    const t = useTexts(texts);
    const { value: facts, failure, again } = useSource(matchFacts(id));
    const self = facts && selfOf(facts.payload);
    const opponent = facts?.payload.core.match.lane_opponent;
    const title = useMatchTitle(
        id,
        self && { championId: self.championId, championName: self.champion, opponentChampionId: opponent?.championId, opponentChampion: opponent?.champion },
    );
    if (!facts) {
        const reason = failure && codeOf(failure.answer, failure.code);
        return (
            <Page title={title}>
                {failure ? <Failed failure={Object.assign(failure, { code: reason })} again={again} errors={t.errors} /> : <State kind="loading" />}
            </Page>
        );
    }
    const { payload } = facts;
    const record = facts.settlementOnly ? "settlement" : "official"; // only the latter has numbers to compare
    return (
        <Page title={title} layout="side">
            <>
                <Section title={t.review}>
                    <Review id={id} />
                </Section>
                <Moments payload={payload} />
                <Trends facts={facts} />
                <Taught id={id} />
            </>
            <>
                <Missing facts={facts} />
                <Comparison key={record} id={id} />
                <RatedTasks id={id} />
                {self && <ShareCard id={id} payload={payload} self={self} />}
                <Players payload={payload} />
            </>
        </Page>
    );
};
