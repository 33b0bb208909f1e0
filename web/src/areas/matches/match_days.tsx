import type { VNode } from "preact";
import { day } from "../../shared/formats";
import { List } from "../../shared/parts";
import { useTexts } from "../../shared/texts";
import * as texts from "./days_texts";
import { MatchRow } from "./match_row";
import { type Match, outcome } from "./matches";
import { type RecordedMatch, useRecordedMatches } from "./recordings";

interface DayOfMatches {
    name: string;
    wins: number;
    losses: number;
}

/** The day of each match, with its results. */
const daysOf = (matches: readonly Match[]) => {
    const days = new Map<string, DayOfMatches>();
    return new Map(
        matches.map((match) => {
            const name = match.gameCreation > 0 ? day(match.gameCreation) : "";
            const found = days.get(name) ?? { name, wins: 0, losses: 0 };
            const win = outcome(match);
            found.wins += Number(win === true);
            found.losses += Number(win === false);
            days.set(name, found);
            return [match, found];
        }),
    );
};

const Day = ({ day: { name, wins, losses }, columns }: { day: DayOfMatches; columns: readonly string[] }) => {
    const t = useTexts(texts);
    return (
        <header class="match-row of-day">
            <h2>
                {name || t.unknownDay} {wins + losses > 0 && <small>{t.record(wins, losses)}</small>}
            </h2>
            {columns.map((column) => (
                <small>{column}</small>
            ))}
        </header>
    );
};

/** What there is to see of a match; empty where nothing was recorded. */
const markOf = (match: RecordedMatch | undefined, t: typeof texts.zh) => {
    if (!match) return "";
    if (match.recordingAvailable) return t.video;
    return match.telemetryOnly ? t.data : t.noRoom;
};

/** Matches under their days, each with a mark if it was recorded. `row` draws one that is no match of the list. */
export const MatchDays = (props: {
    matches: readonly Match[];
    row?: (match: Match) => VNode | undefined;
    open: (match: Match) => unknown;
    more?: (() => unknown) | undefined;
}) => {
    const t = useTexts(texts);
    const recorded = useRecordedMatches();
    const { matches, row, open, more } = props;
    const days = daysOf(matches);
    const columns = [t.against, t.kda, t.score, recorded.size ? t.recorded : "", t.length, t.start];
    return (
        <List
            items={matches}
            above={(match, before) => {
                const own = days.get(match)!;
                return (!before || days.get(before) !== own) && <Day day={own} columns={before ? [] : columns} />;
            }}
            row={(match) => row?.(match) ?? <MatchRow key={match.gameId} match={match} ofDay={{ mark: markOf(recorded.get(match.gameId), t) }} />}
            open={open}
            more={more}
        />
    );
};
