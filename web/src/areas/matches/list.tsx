import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { useEvent } from "../../shared/hooks";
import { Failed, List, Notice, Page, Picture, Section, State } from "../../shared/parts";
import { open } from "../../shared/router";
import { useTexts } from "../../shared/texts";
import * as texts from "./list_texts";
import { MatchDays } from "./match_days";
import { type ListUpdate, matchPage, type MatchPage, type Partner, useNewestMatches } from "./matches";
import { Ranks } from "./ranks";

// So that the way back from a match leads to the same place of the list.
let pagesSeen = 1;

/** The pages that the player has scrolled to, as one list: a new match moves the others on, so some may come twice. */
const useMatches = (newest: MatchPage | undefined) => {
    const [, draw] = useState(0);
    const used = useRef<(() => void)[]>([]);
    const use = (page: number) => used.current.push(matchPage(page).use(() => draw((times) => times + 1)));
    useLayoutEffect(() => {
        for (let page = 2; page <= pagesSeen; ++page) use(page);
        return () => used.current.forEach((stop) => stop());
    }, []);
    const more = () => {
        pagesSeen += 1;
        use(pagesSeen);
        draw((times) => times + 1);
    };
    const later = Array.from({ length: pagesSeen - 1 }, (_, index) => matchPage(index + 2));
    const own = [newest, ...later.map(({ known }) => known.value)].filter((page) => page?.puuid === newest?.puuid);
    const matches = new Map(own.flatMap((page) => page?.matches ?? []).map((match) => [match.gameId, match]));
    const isWhole = later.every(({ known }) => known.value);
    return {
        matches: [...matches.values()],
        more: isWhole && pagesSeen < (newest?.totalPages ?? 0) ? more : undefined,
        failed: later.find(({ known }) => known.failure && !known.value),
    };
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
    // That the program has given up is news to who waits.
    useEvent<ListUpdate>("tarn:local-matches-updated", ({ warning }) => void (warning && again()));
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
    const { matches, more, failed } = useMatches(newest);
    const [update, setUpdate] = useState<ListUpdate>();
    useEvent<ListUpdate>("tarn:local-matches-updated", (last) => setUpdate(last));
    const isOld = !!update?.warning && update.puuid === newest?.puuid;
    const content = () => {
        if (!newest) return failure ? <Failed failure={failure} again={again} errors={t.errors} /> : <State kind="loading" />;
        if (!matches.length) return <Nothing page={newest} again={again} />;
        return (
            <>
                <MatchDays matches={matches} open={({ gameId }) => open(`/matches/${gameId}/players`)} more={more} />
                {failed && <Failed failure={failed.known.failure!} again={failed.again} errors={t.errors} />}
            </>
        );
    };
    return (
        <Page layout="side">
            <>
                {isOld && matches.length > 0 && <Notice tone="info" text={t.old} dismiss={() => setUpdate(undefined)} />}
                {content()}
            </>
            <>
                <Ranks page={newest} />
                <Partners partners={newest?.duoPartners} />
            </>
        </Page>
    );
};
