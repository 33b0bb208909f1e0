import { useLayoutEffect, useState } from "preact/hooks";
import { steadyNow, withSteadyEnd } from "../shared/clock";
import { useEvent } from "../shared/hooks";
import { source, useSource } from "../shared/source";
import { type Capsule, nameOf, type Returning, returningName, timeLeft } from "./countdowns";
import { useTexts } from "../shared/texts";
import { Panel } from "./panel";
import { texts } from "./texts";

/** Countdowns, as they are told by the program. */
export const arriving = <T extends { expiresAtMs: number }>({ timers }: { timers: T[] }) => ({ timers: timers.map(withSteadyEnd) });

/** What still runs, and the time; as long as there is anything, it is drawn again. */
export const useRunning = <T extends { expiresAtMs: number }>(timers: T[]) => {
    const [, drawAgain] = useState(0);
    const now = steadyNow();
    const running = timers.filter(({ expiresAtMs }) => expiresAtMs > now);
    useLayoutEffect(() => {
        if (!running.length) return;
        const clock = setInterval(() => drawAgain((times) => times + 1), 250);
        return () => clearInterval(clock);
    }, [running.length > 0]);
    return { running, now };
};

export const Capsules = ({ locale }: { locale: string }) => {
    const [capsules, setCapsules] = useState<Capsule[]>([]);
    useEvent<{ timers: Capsule[] }>("tarn:coach-reminder-timers-update", (told) => setCapsules(arriving(told).timers));
    const { running, now } = useRunning(capsules);
    if (!running.length) return null;
    return (
        <Panel list id="coach-timers" class="countdowns">
            {running.map((capsule) => (
                <li key={capsule.id}>
                    {nameOf(capsule, locale)} <b>{timeLeft(capsule, now)}</b>
                </li>
            ))}
        </Panel>
    );
};

interface Objective {
    id: string;
    objective: keyof typeof texts.zh.objectives;
    expiresAtMs: number;
}

const objectives = source<{ timers: Objective[] }>({
    ask: "coach_voice_control",
    args: { payload: { op: "objective_state" } },
    event: "tarn:coach-objective-timers-update",
    brings: "value",
    arrived: arriving,
});

/** What is about to spawn. The coach names it early enough to get there. */
export const Objectives = () => {
    const t = useTexts(texts);
    const { value } = useSource(objectives, ({ timers }) => timers);
    const { running, now } = useRunning(value ?? []);
    if (!running.length) return null;
    return (
        <Panel list id="objective-timers" class="countdowns">
            {running.map((each) => (
                <li key={each.id}>
                    {t.objectives[each.objective]} <b>{timeLeft(each, now)}</b>
                </li>
            ))}
        </Panel>
    );
};

const returns = source<{ timers: Returning[] }>({
    ask: "coach_voice_control",
    args: { payload: { op: "lane_return_state" } },
    event: "tarn:coach-lane-return-timers-update",
    brings: "value",
    arrived: arriving,
});

/** When dead opponents will be back in their lanes: an estimate, since nobody sees them walk. */
export const Returns = ({ locale }: { locale: string }) => {
    const t = useTexts(texts);
    const { value } = useSource(returns);
    const { running, now } = useRunning(value?.timers ?? []);
    if (!running.length) return null;
    return (
        <Panel list id="lane-return-timers" class="countdowns">
            {running.map((returning) => (
                <li key={returning.id}>
                    <span>{returningName(returning, locale)}</span> <b>{t.back(timeLeft(returning, now))}</b>
                </li>
            ))}
        </Panel>
    );
};
