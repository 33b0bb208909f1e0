import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { day } from "../../shared/formats";
import { useEvent } from "../../shared/hooks";
import { Failed, List, Notice, Page, Picture, Section, State } from "../../shared/parts";
import { open } from "../../shared/router";
import { useTexts } from "../../shared/texts";
import * as texts from "./list_texts";
import { MatchRow } from "./match_row";
import { type ListUpdate, type Match, matchPage, type MatchPage, outcome, type Partner, useNewestMatches } from "./matches";
import { Ranks } from "./ranks";

/** The pages that the player has scrolled to, as one list: a new match moves the others on, so some may come twice. */
const useMatches = (newest: MatchPage | undefined) => {
    const [pages, setPages] = useState(1);
    const [, draw] = useState(0);
    const used = useRef<(() => void)[]>([]);
    useLayoutEffect(() => () => used.current.forEach((stop) => stop()), []);
    const more = () => {
        used.current.push(matchPage(pages + 1).use(() => draw((times) => times + 1)));
        setPages(pages + 1);
    };
    const later = Array.from({ length: pages - 1 }, (_, index) => matchPage(index + 2).known.value);
    const own = [newest, ...later].filter((page) => page?.puuid === newest?.puuid);
    const matches = new Map(own.flatMap((page) => page?.matches ?? []).map((match) => [match.gameId, match]));
    const isLoading = later.length > 0 && !later.at(-1);
    return { matches: [...matches.values()], more: !isLoading && pages < (newest?.totalPages ?? 0) ? more : undefined };
};

const dayOf = (match: Match) => (match.gameCreation > 0 ? day(match.gameCreation) : "");

const Day = ({ name, matches, first }: { name: string; matches: readonly Match[]; first: boolean }) => {
    const t = useTexts(texts);
    const results = matches.map(outcome);
    const wins = results.filter((win) => win === true).length;
    const losses = results.filter((win) => win === false).length;
    return (
        <header class="match-row of-day">
            <h2>
                {name || t.unknownDay} {wins + losses > 0 && <small>{t.record(wins, losses)}</small>}
            </h2>
            {first && [t.against, t.kda, t.score, t.length, t.start].map((column) => <small>{column}</small>)}
        </header>
    );
};

const Partners = ({ partners: all = [] }: { partners?: readonly Partner[] }) => {
    const t = useTexts(texts);
    const partners = all.filter(({ games }) => games > 1);
    if (!partners.length) return null;
    return (
        <Section title={t.partners}>
            <List
                items={partners}
                row={({ id, name, profileIconId, games, wins }) => (
                    <div key={id} class="partner">
                        <Picture of="player" id={profileIconId} name={name === "队友" ? t.teammate : name} size={32} />
                        <b>{name === "队友" ? t.teammate : name}</b>
                        <small>{t.won(wins, games)}</small>
                    </div>
                )}
            />
        </Section>
    );
};

/** Why the list is empty. */
const Nothing = ({ page, again }: { page: MatchPage; again: () => unknown }) => {
    const t = useTexts(texts);
    if (page.syncStatus.endsWith("background-refreshing")) return <State kind="loading" text={t.fetching} />;
    const reasons: Partial<Record<string, string>> = {
        "offline-no-account": t.neverSeen,
        "offline-cache": t.nothingKept,
        cache: t.duringMatch,
    };
    const reason = reasons[page.syncStatus];
    return <State kind="empty" text={reason ?? t.nothing} action={reason ? undefined : { text: t.again, do: again }} />;
};

/** All of the player's matches, by day. */
export default () => {
    const t = useTexts(texts);
    const { value: newest, failure, again } = useNewestMatches();
    const { matches, more } = useMatches(newest);
    const [isOld, setOld] = useState(false);
    useEvent<[ListUpdate]>("tarn:local-matches-updated", ([update]) => {
        if (update.puuid === newest?.puuid) setOld(!!update.warning);
    });
    const content = () => {
        if (!newest) return failure ? <Failed failure={failure} again={again} errors={t.errors} /> : <State kind="loading" />;
        if (!matches.length) return <Nothing page={newest} again={again} />;
        return (
            <List
                items={matches}
                above={(match, before) =>
                    (!before || dayOf(match) !== dayOf(before)) && (
                        <Day name={dayOf(match)} first={!before} matches={matches.filter((other) => dayOf(other) === dayOf(match))} />
                    )
                }
                row={(match) => <MatchRow key={match.gameId} match={match} ofDay />}
                open={({ gameId }) => open(`/matches/${gameId}/players`)}
                more={more}
            />
        );
    };
    return (
        <Page title={t.title} layout="side">
            <>
                {isOld && matches.length > 0 && <Notice tone="info" text={t.old} dismiss={() => setOld(false)} />}
                {content()}
            </>
            <>
                <Ranks page={newest} />
                <Partners partners={newest?.duoPartners} />
            </>
        </Page>
    );
};
