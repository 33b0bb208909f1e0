import { useState } from "preact/hooks";
import type { PageProps } from "../../main/area";
import { matchTime, number, percent } from "../../shared/formats";
import { Await, Light, Page, Section, State, Video } from "../../shared/parts";
import { open } from "../../shared/router";
import { useTexts } from "../../shared/texts";
import { useReminderNames } from "../reminders/reminder_names";
import { useMatchTitle } from "./match_title";
import { usePlayers } from "./matches";
import { linesOf } from "./minute_lines";
import { MinuteStrip } from "./minute_strip";
import * as texts from "./minute_texts";
import { type Film, filmsOf, type KnownMinute, type MatchState, type Minute, minuteOf, recordedMatch } from "./minutes";
import { NoRecordings } from "./recorded";
import { useRecordedMatches } from "./recordings";
import { beginOf, filmWithoutClock, matchTimeOf, placeInMinute } from "./video_clock";

/** What a code of the program means to the player; most say nothing to him. */
const unknownOf = (code: string): keyof typeof texts.zh.unknowns | undefined => {
    if (code === "live_client_sample:coverage_gaps") return "gaps";
    if (/:(source_expired|source_removed_by_retention)$/.test(code)) return "cleaned";
    return /:(parse_errors|oversized_records):/.test(code) ? "damaged" : undefined;
};

const Unknowns = ({ codes }: { codes: readonly string[] }) => {
    const t = useTexts(texts);
    const kinds = new Set(codes.map(unknownOf).filter((kind) => kind !== undefined));
    if (!kinds.size) return null;
    return (
        <div class="list-note">
            {[...kinds].map((kind) => (
                <p>{t.unknowns[kind]}</p>
            ))}
        </div>
    );
};

const Happened = ({ minute, earlier }: { minute: KnownMinute; earlier: MatchState | undefined }) => {
    const t = useTexts(texts);
    const lines = linesOf(minute, earlier, t, useReminderNames());
    if (!lines.length) return <State kind="empty" text={minute.states.length ? t.quiet : t.nothing} />;
    return (
        <ol class="happened">
            {lines.map(({ at, text, by, tone }) => (
                <li class={by}>
                    <time>{matchTime(at)}</time>
                    <span>
                        {tone ? <Light tone={tone}>{text}</Light> : text}
                    </span>
                </li>
            ))}
        </ol>
    );
};

const stateOf = (minute: Minute | undefined, t: typeof texts.zh) => {
    const { level, current_gold: gold, health_ratio: health } = minute?.last_state?.self_state ?? {};
    const known = (value: number | null | undefined, format: (value: number) => string) => (typeof value === "number" ? format(value) : "");
    return t.state(known(level, String), known(gold, number), known(health, percent));
};

type Recorded = NonNullable<ReturnType<typeof recordedMatch>["known"]["value"]>;

const Watched = ({ id, at, title, match }: { id: string; at?: number | undefined; title: string; match: Recorded }) => {
    const t = useTexts(texts);
    const minutes = match.evidence.map(({ data }) => data);
    const films = filmsOf(match);
    const placeOf = (second: number, play = false) => {
        const place = placeInMinute(films, second);
        return place && { film: place.film, at: { second: place.second, play } };
    };
    const begin = at ?? beginOf(films[0]);
    const [place, setPlace] = useState<{ film: Film | undefined; at?: { second: number; play: boolean } }>(
        () => (begin === undefined ? { film: films[0] } : (placeOf(begin) ?? { film: filmWithoutClock(films) })),
    );
    const [shown, show] = useState(Math.floor((begin ?? (minutes[0]?.start_ms ?? 0) / 1000) / 60));
    const choose = (minute: number) => {
        show(minute);
        setPlace(placeOf(minute * 60, true) ?? { film: filmWithoutClock(films) });
    };
    const follow = (videoTime: number) => {
        const second = matchTimeOf(place.film?.alignedWindows ?? [], videoTime);
        if (second !== undefined) show(Math.floor(second / 60));
    };
    /** A match that was interrupted has a film of each part. */
    const goOn = () => {
        const next = films[films.findIndex(({ url }) => url === place.film?.url) + 1];
        if (next) setPlace({ film: next, at: { second: 0, play: true } });
    };
    const index = minutes.findIndex(({ start_ms }) => Math.floor(start_ms / 60_000) === shown);
    return (
        <Page title={title} settings="recording" layout="side">
            <>
                {place.film && <Video url={place.film.url} at={place.at} playing={follow} ended={goOn} />}
                {!place.film && <p class={films.length ? "not-filmed" : "list-note"}>{films.length ? t.notFilmed : t.noVideo}</p>}
                {minutes.length > 0 && <MinuteStrip minutes={minutes} shown={shown} open={choose} />}
                <Unknowns codes={match.unknowns} />
            </>
            <>
                {minutes.length > 0 && (
                    <Section title={t.minuteOf(matchTime(shown * 60), matchTime((shown + 1) * 60))}>
                        <p class="minute-state">{stateOf(minutes[index], t)}</p>
                        <Await of={minuteOf(`${id} ${shown}`)} errors={t.errors}>
                            {(known) => <Happened minute={known} earlier={minutes[index - 1]?.last_state} />}
                        </Await>
                    </Section>
                )}
            </>
        </Page>
    );
};

/** A recorded match: its video, what happened in each minute, and what the coach made of it. */
export default ({ id = "", at }: PageProps) => {
    const t = useTexts(texts);
    const title = useMatchTitle(id, useRecordedMatches().get(Number(id)));
    const { value, failure, again } = usePlayers(recordedMatch(id));
    if (value) return <Watched key={`${id} ${at}`} id={id} at={at ? Number(at) : undefined} title={title} match={value} />;
    const openSettings = { text: t.settings, do: () => open("/settings/recording") };
    return (
        <Page title={title}>
            {failure?.code === "history_not_found" ? (
                <State kind="empty" text={t.notRecorded} action={openSettings} />
            ) : (
                <NoRecordings failure={failure} again={again} />
            )}
        </Page>
    );
};
