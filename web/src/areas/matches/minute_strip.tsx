import { matchTime } from "../../shared/formats";
import { useTexts } from "../../shared/texts";
import type { Interval, MatchState, Minute } from "./minutes";
import * as texts from "./minute_texts";

const minuteMs = 60_000;

/** How many of a team's kills or deaths came in a minute, and in how many of them the player had a part. */
interface Share {
    all: number;
    own: number;
}

const scoresOf = (state: MatchState | undefined) => {
    const sum = { kills: 0, deaths: 0, ownKills: 0, ownDeaths: 0 };
    for (const { player_ref, scores } of state?.players ?? []) {
        const [whose] = player_ref.split(":");
        if (whose !== "self" && whose !== "team") continue;
        const { kills, deaths, assists } = { kills: scores?.kills ?? 0, deaths: scores?.deaths ?? 0, assists: scores?.assists ?? 0 };
        sum.kills += kills;
        sum.deaths += deaths;
        if (whose === "team") continue;
        sum.ownKills = kills + assists;
        sum.ownDeaths = deaths;
    }
    return sum;
};

/** What happened since the minute before, or since the recording went on. */
export const fightsOf = (minute: Minute, before: Minute | undefined): { kills: Share; deaths: Share } => {
    const from = scoresOf(before?.last_state ?? minute.first_state);
    const to = scoresOf(minute.last_state);
    const share = (all: number, own: number): Share => ({ all: Math.max(0, all), own: Math.max(0, Math.min(all, own)) });
    return {
        kills: share(to.kills - from.kills, to.ownKills - from.ownKills),
        deaths: share(to.deaths - from.deaths, to.ownDeaths - from.ownDeaths),
    };
};

/** Where nothing was recorded. The coach's words alone don't tell what happened. */
const gapsOf = (minute: Minute): Interval[] =>
    minute.source_counts?.["live_client_sample"] ? (minute.missing_intervals ?? []) : [{ start_ms: minute.start_ms, end_ms: minute.end_ms }];

const Column = ({ minute, fights, most }: { minute: Minute; fights: ReturnType<typeof fightsOf>; most: number }) => {
    const start = Math.floor(minute.start_ms / minuteMs) * minuteMs;
    const place = (ms: number) => Math.min(1, Math.max(0, (ms - start) / minuteMs));
    const height = (value: number) => (44 * value) / most;
    const { kills, deaths } = fights;
    return (
        <svg viewBox="0 0 1 100" preserveAspectRatio="none" aria-hidden="true">
            {gapsOf(minute).map(({ start_ms, end_ms }) => (
                <rect class="gap" x={place(start_ms)} width={place(end_ms) - place(start_ms)} height="100" />
            ))}
            <g class="kills">
                <rect x="0.2" width="0.6" y={50 - height(kills.all)} height={height(kills.all)} />
                <rect class="own" x="0.2" width="0.6" y={50 - height(kills.own)} height={height(kills.own)} />
            </g>
            <g class="deaths">
                <rect x="0.2" width="0.6" y="50" height={height(deaths.all)} />
                <rect class="own" x="0.2" width="0.6" y="50" height={height(deaths.own)} />
            </g>
        </svg>
    );
};

/** The match at a glance: fights above and below the line, and holes where nothing was recorded. */
export const MinuteStrip = (props: { minutes: readonly Minute[]; shown: number; open: (minute: number) => unknown }) => {
    const t = useTexts(texts);
    const { minutes, shown, open } = props;
    const fights = minutes.map((minute, index) => fightsOf(minute, minutes[index - 1]));
    const most = Math.max(3, ...fights.flatMap(({ kills, deaths }) => [kills.all, deaths.all]));
    const walk = (event: KeyboardEvent & { currentTarget: HTMLElement }) => {
        const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
        const next = by && event.currentTarget.children[[...event.currentTarget.children].indexOf(document.activeElement!) + by];
        if (next instanceof HTMLElement) next.focus();
    };
    return (
        <figure class="minutes">
            <figcaption>
                <span class="good">{t.kills}</span>
                <span class="bad">{t.deaths}</span>
                <span class="gap">{t.gap}</span>
            </figcaption>
            <div role="group" aria-label={t.minutes} onKeyDown={walk}>
                {minutes.map((minute, index) => {
                    const number = Math.floor(minute.start_ms / minuteMs);
                    const { kills, deaths } = fights[index]!;
                    const isKnown = !!minute.last_state;
                    const words = [matchTime(number * 60), isKnown ? kills.all > 0 && t.ownKills(kills.all) : t.gap, isKnown && deaths.all > 0 && t.ownDeaths(deaths.all)];
                    return (
                        <button
                            type="button"
                            key={number}
                            title={words.filter(Boolean).join(" · ")}
                            aria-label={words.filter(Boolean).join(" · ")}
                            aria-pressed={number === shown}
                            onClick={() => open(number)}
                        >
                            <Column minute={minute} fights={fights[index]!} most={most} />
                            {number % 5 === 0 && <small>{matchTime(number * 60)}</small>}
                        </button>
                    );
                })}
            </div>
        </figure>
    );
};
