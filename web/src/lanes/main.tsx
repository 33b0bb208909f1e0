import { render } from "preact";
import { useLayoutEffect, useState } from "preact/hooks";
import type { AlgoResult } from "../overlay/draft/advice";
import { call } from "../shared/call";
import { firstLocale, useEvent, useLocale } from "../shared/hooks";
import { native } from "../shared/native";
import type { Locale } from "../shared/texts";
import { showOnly } from "../shared/visible_areas";
import { LanesPanel } from "./lanes";
import { type Correction, lineupOf, type Session } from "./lineup";

const tell = (command: string, payload?: unknown) => void call(command, payload ? { payload } : undefined).catch(reportError);

const titleAlone = 100; // or lower

/** The program makes the window as high as what it is to show. */
const useIsFolded = () => {
    const [folded, setFolded] = useState(innerHeight < titleAlone);
    useLayoutEffect(() => {
        const look = () => setFolded(innerHeight < titleAlone);
        addEventListener("resize", look);
        return () => removeEventListener("resize", look);
    }, []);
    return folded;
};

const Page = ({ first }: { first: Locale }) => {
    useLocale(first);
    const folded = useIsFolded();
    const [session, setSession] = useState<Session | null>(null);
    const [advice, setAdvice] = useState<AlgoResult | null>(null);
    const [correction, setCorrection] = useState<Correction>({});
    useEvent<Session>("tarn:lcu-update", (now) => {
        if (now.lcuTransportAvailable === false) return; // the client is silent for a moment, which ends no draft
        const drafts = now.gamePhase === "ChampSelect";
        setSession(drafts ? now : null);
        if (!drafts) setCorrection({}); // the program has forgotten it too
    });
    useEvent<AlgoResult | null>("tarn:algo-result", (news) => setAdvice(news));
    useEvent<Correction>("tarn:lane-correction-update", (news) => setCorrection(news));
    if (!session) return null;
    return (
        <LanesPanel
            folded={folded}
            fold={(fold) => void call("overlay_fold_lanes", { folded: fold }).catch(reportError)}
            lineup={lineupOf(session, advice, correction)}
            correction={correction}
            correct={({ myLaneAssignments = {}, enemyLaneAssignments = {} }) =>
                tell("overlay_lane_correction", { reason: "manual_swap", myLaneAssignments, enemyLaneAssignments })
            }
            reset={() => tell("overlay_lane_correction", { reason: "auto_assign", myLaneAssignments: {}, enemyLaneAssignments: {} })}
            drag={() => void native.window.startDragging().catch(reportError)}
        />
    );
};

render(<Page first={await firstLocale()} />, document.body);
showOnly(".lanes");

// Both are answered by the events above.
for (const command of ["runtime_fetch_lcu_data", "overlay_fetch_algo_result"]) tell(command);
