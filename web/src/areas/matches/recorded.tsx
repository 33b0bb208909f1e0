import type { Failure } from "../../shared/call";
import { clockTime } from "../../shared/formats";
import { Failed, Page, State } from "../../shared/parts";
import { open } from "../../shared/router";
import { session } from "../../shared/session";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { MatchDays } from "./match_days";
import { type Match, useNewestMatches, usePlayers } from "./matches";
import * as texts from "./recorded_texts";
import { history, type History, useRecordedMatches } from "./recordings";

/** Recordings are an account's, which isn't known before its client was there. */
export const NoRecordings = ({ failure, again }: { failure: Failure | undefined; again: () => unknown }) => {
    const t = useTexts(texts);
    const isSignedIn = !!useSource(session).value?.user;
    if (!failure) return <State kind="loading" />;
    if (failure.code === "history_account_unavailable")
        return <State kind="client-closed" text={isSignedIn ? t.needsClient : t.needsSignIn} />;
    return <Failed failure={failure} again={again} errors={t.errors} />;
};

const Recordings = ({ matches, limited }: History) => {
    const t = useTexts(texts);
    const listed = new Map([...(useNewestMatches().value?.matches ?? []), ...useRecordedMatches().values()].map((match) => [match.gameId, match]));
    const shown = matches.map(({ id, startedAt }): Match => {
        const nothing = { championId: 0, gameDuration: 0, queueId: 0, win: false, kills: 0, deaths: 0, assists: 0 };
        return listed.get(Number(id)) ?? { ...nothing, gameId: Number(id), gameCreation: startedAt ?? 0 };
    });
    const unlisted = ({ gameId, gameCreation }: Match) => (
        <p key={gameId} class="unlisted-match">
            {gameCreation > 0 ? t.matchAt(clockTime(gameCreation)) : t.match}
        </p>
    );
    return (
        <>
            <MatchDays
                matches={shown}
                row={(match) => (listed.has(match.gameId) ? undefined : unlisted(match))}
                open={({ gameId }) => open(`/matches/${gameId}/minutes`)}
            />
            {limited && <p class="list-note">{t.limited}</p>}
        </>
    );
};

/** The matches that can be seen again, the latest first. */
export default () => {
    const t = useTexts(texts);
    const { value, failure, again } = usePlayers(history);
    const content = () => {
        if (!value) return <NoRecordings failure={failure} again={again} />;
        if (value.matches.length) return <Recordings {...value} />;
        return <State kind="empty" text={t.none} action={{ text: t.settings, do: () => open("/settings/recording") }} />;
    };
    return (
        <Page settings="recording" layout="side">
            {content()}
        </Page>
    );
};
