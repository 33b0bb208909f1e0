import { useEffect } from "preact/hooks";
import { usePlayer } from "../../main/connection";
import { call } from "../../shared/call";
import { number, percent } from "../../shared/formats";
import { type Bar, Bars, Failed, Page, Section, State } from "../../shared/parts";
import { source, useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import "./growth.css";
import * as texts from "./texts";
import { Training } from "./training";

const laners = ["top", "mid", "adc", "support"] as const;
const lanes = ["top", "mid", "bot"] as const;

interface Ganks extends Record<(typeof laners)[number], { matches: number; deaths: number }> {
    /** Successful ganks for each lane. */
    jungle: { matches: number; earlyMatches: number; counters: number } & Record<(typeof lanes)[number], number>;
    /** Older matches are still being read. */
    backfillPending: boolean;
}

let resetFailures = false;
const ganks = source<Ganks>({
    ask: () => call<Ganks>("growth_gank_get_summary", { backfill: true, resetFailures }).finally(() => (resetFailures = false)),
    event: "tarn:growth-gank-updated",
    retry: ["current account changed", "growth backfill request changed"],
});

const Caught = (told: Ganks) => {
    const t = useTexts(texts);
    const bars = laners
        .filter((position) => told[position].matches)
        .map((position): Bar => {
            const { matches, deaths } = told[position];
            return { name: t.positions[position], note: t.matches(matches), value: deaths / matches, text: number(deaths / matches, 1) };
        });
    if (!bars.length) return null;
    return (
        <Section title={t.caught} note={t.perMatch}>
            <Bars bars={bars} />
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
            <Summary />
            <>
                <Training />
                <Section title={t.about}>
                    <p class="growth-note">{t.counted}</p>
                    <p class="growth-note">{t.sent}</p>
                </Section>
            </>
        </Page>
    );
};
