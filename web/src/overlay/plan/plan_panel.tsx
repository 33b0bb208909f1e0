import { useState } from "preact/hooks";
import { steadyNow } from "../../shared/clock";
import { useEnd, useEvent, useKept } from "../../shared/hooks";
import { useTexts } from "../../shared/texts";
import { Clauses } from "../clauses";
import { Panel } from "../panel";
import { Reason } from "../reason";
import { type Plan, type Planned, plannedAfter, plannedIn, type PlanUpdate } from "./plan";
import * as texts from "./texts";

const readPlanMs = 45_000;

/** Also while the player looks elsewhere; and after a reload, for nobody tells a plan again. */
export const usePlanned = () => {
    const [planned, setPlanned] = useKept<Planned>("plan", {});
    useEvent<PlanUpdate>("tarn:opening-brief-update", (update) => setPlanned((before) => plannedAfter(before, update)));
    useEvent<{ presentation?: string }>("tarn:overlay-runtime-snapshot", ({ presentation }) =>
        setPlanned((before) => plannedIn(before, presentation === "live_minimal")),
    );
    return planned;
};

/** In full until it has been read; then its title is enough to remember it. */
const PlanLines = ({ plan: { title, summary, steps, boundary } }: { plan: Plan }) => {
    const [until] = useState(() => steadyNow() + readPlanMs);
    const [isNew, setNew] = useState(true);
    useEnd(isNew ? until : undefined, () => setNew(false));
    return (
        <>
            <li class="title">
                <Clauses text={title || summary || steps[0] || ""} />
            </li>
            {isNew && title && summary && (
                <li>
                    <Clauses text={summary} />
                </li>
            )}
            {isNew &&
                steps.map((step) => (
                    <li class="step">
                        <Clauses text={step} />
                    </li>
                ))}
            {isNew && boundary && (
                <li data-tone="danger">
                    <Clauses text={boundary} />
                </li>
            )}
        </>
    );
};

/** What isn't there is told once, however often the program asks for it. */
const useAbsence = (absence: Planned["absence"]) => {
    const words = useTexts(texts).absence;
    const [told, setTold] = useKept<string[]>("plans missed", []);
    if (!absence) return null;
    const toldAs = (status: string) => `${absence.key} ${status}`;
    const isTold = [absence.status, "unavailable"].some((status) => told.includes(toldAs(status)));
    const text = !isTold && words[absence.status];
    return text ? <Reason key={toldAs(absence.status)} text={text} end={() => setTold([...told, toldAs(absence.status)])} /> : null;
};

export const PlanPanel = ({ planned: { plan, absence } }: { planned: Planned }) => {
    const reason = useAbsence(absence);
    if (!plan && !reason) return null;
    return (
        <Panel list id="mainline-panel" class="plan">
            {plan ? <PlanLines key={JSON.stringify(plan)} plan={plan} /> : reason}
        </Panel>
    );
};
