import { useEffect } from "preact/hooks";
import { usePlayer } from "../../main/connection";
import { call } from "../../shared/call";
import { number, percent, signed } from "../../shared/formats";
import { Bars, Failed, Page, Section, State } from "../../shared/parts";
import { source, useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { useNewestMatches } from "../matches/matches";
import * as matchTexts from "../matches/texts";
import { roleName } from "../matches/words";
import { performanceInputs } from "../review/facts";
import { average, changeText, coursesOf, fewest, trendOf, valueText } from "../review/performance";
import * as reviewTexts from "../review/texts";
import { canBeSent } from "../telemetry/sent_matches";
import { type Course, Courses } from "./courses";
import "./growth.css";
import * as texts from "./texts";
import { Training } from "./training";

const laners = ["top", "mid", "adc", "support"] as const;
const lanes = ["top", "mid", "bot"] as const;

interface Ganks extends Record<(typeof laners)[number], { matches: number; deaths: number }> {
    /** Successful ganks for each lane. */
    jungle: { matches: number; earlyMatches: number; counters: number } & Record<(typeof lanes)[number], number>;
    /** Match by match, the newest first: how often he was caught, or as a jungler caught others. */
    recent?: { position: string; count: number }[];
    /** Older matches are still being read. */
    backfillPending: boolean;
}

let resetFailures = false;
const ganks = source<Ganks>({
    ask: () => call<Ganks>("growth_gank_get_summary", { backfill: true, resetFailures }).finally(() => (resetFailures = false)),
    event: "tarn:growth-gank-updated",
    retry: ["current account changed", "growth backfill request changed"],
});

const positions = { top: "TOP", mid: "MIDDLE", adc: "BOTTOM", support: "UTILITY", jungle: "JUNGLE" };

/** How often it happened in each match of a position, the oldest first. */
const countsOf = ({ recent = [] }: Ganks, position: keyof typeof positions) =>
    recent.flatMap((match) => (match.position === positions[position] ? [match.count] : [])).reverse();

const Caught = (told: Ganks) => {
    const t = useTexts(texts);
    const courses = laners
        .filter((position) => told[position].matches)
        .map((position): Course => {
            const { matches, deaths } = told[position];
            const values = countsOf(told, position);
            const change = trendOf(values);
            return {
                name: t.positions[position], note: t.matches(matches), values, text: number(deaths / matches, 1),
                change: change === undefined ? undefined : signed(change, 1), fewerIsBetter: true,
            };
        });
    if (!courses.length) return null;
    return (
        <Section title={t.caught} note={t.perMatch}>
            <Courses courses={courses} />
        </Section>
    );
};

/** How the player has played lately in the role that he plays most. */
const Lately = () => {
    const t = useTexts(texts);
    const newest = useNewestMatches().value?.matches[0];
    return newest ? <LatelyUntil key={newest.gameId} id={String(newest.gameId)} name={t.lately} /> : null;
};

const LatelyUntil = ({ id, name }: { id: string; name: string }) => {
    const t = useTexts(texts);
    const { measures } = useTexts(reviewTexts);
    const { value } = useSource(performanceInputs(id));
    if (!value) return null;
    const { role, matches, courses } = coursesOf([value.current, ...value.history]);
    if (!role) return null;
    const missing = fewest - matches;
    const roleText = roleName(role, useTexts(matchTexts));
    return (
        <Section title={name} note={t.inRole(roleText, matches)}>
            <Courses
                courses={courses.map(({ measure, values }): Course => {
                    const change = trendOf(values);
                    return {
                        name: measures[measure],
                        values,
                        text: valueText(measure, average(values)),
                        change: change === undefined ? undefined : changeText(measure, change),
                        fewerIsBetter: measure === "deaths",
                    };
                })}
            >
                <p class="growth-note">{missing > 0 ? t.missing(missing, roleText) : t.change}</p>
            </Courses>
        </Section>
    );
};

const Jungle = ({ jungle }: Ganks) => {
    const t = useTexts(texts);
    const { matches, earlyMatches, counters } = jungle;
    if (!matches) return null;
    return (
        <Section title={t.jungle} note={`${t.perMatch} · ${t.matches(matches)}`}>
            <Bars bars={lanes.map((lane) => ({ name: t.lanes[lane], value: jungle[lane], text: number(jungle[lane] / matches, 1) }))} />
            <p class="growth-note">{t.early(percent(earlyMatches / matches))}</p>
            <p class="growth-note">{t.counters(number(counters / matches, 1))}</p>
        </Section>
    );
};

const Summary = () => {
    const t = useTexts(texts);
    const { value, failure, again } = useSource(ganks);
    const player = usePlayer();
    useEffect(() => {
        if (player && ganks.known.failure) void again();
    }, [player]);
    if (!value) {
        if (!failure) return <State kind="loading" />;
        if (failure.code === "current account unavailable") return <State kind="client-closed" />;
        return <Failed failure={failure} again={() => ((resetFailures = true), again())} />;
    }
    const isEmpty = ![...laners, "jungle" as const].some((position) => value[position].matches);
    return (
        <>
            {value.backfillPending && <State kind="empty" text={t.reading} />}
            {isEmpty && !value.backfillPending && <State kind="empty" text={t.none} />}
            <Caught {...value} />
            <Jungle {...value} />
        </>
    );
};

export default () => {
    const t = useTexts(texts);
    return (
        <Page title={t.title} layout="side">
            <>
                <Lately />
                <Summary />
            </>
            <>
                <Training />
                <Section title={t.about}>
                    <p class="growth-note">{t.counted}</p>
                    {canBeSent && <p class="growth-note">{t.sent}</p>}
                </Section>
            </>
        </Page>
    );
};
