import { options } from "preact";
import { overlayPages } from "./overlay_pages";
import { play, tell } from "./program";
import { samples } from "./samples";

// The page of an overlay window through a match or a draft, and what it does afterwards, when nobody sees it.

const nobody = { ally: null, enemy: null, diff: null };
const hero = { id: 1, display_grade: "S", offeredIndex: 0 };
const events = {
    "tarn:economy-data": [{ rows: [{ slotLabel: "TOP", ...nobody }], totals: nobody }],
    "tarn:lcu-update": [{ gamePhase: "ChampSelect" }],
    "tarn:build-plan-update": [{ status: "waiting", locale: "en-US" }],
    "tarn:mayhem-overlay-data": [{ presentation: "overlay_mayhem_draft_heroes", currentHeroes: [hero] }],
};
const answers = {};
for (const { style, ...sample } of samples.values()) {
    if (style !== "overlay" && style !== "pool") continue;
    Object.assign(events, sample.events);
    Object.assign(answers, sample.answers);
}
for (const command of ["runtime_fetch_lcu_data", "overlay_fetch_algo_result", "overlay_ready_main", "overlay_get_mayhem_overlay_data", "overlay_replay_mayhem_overlay_data", "overlay_postgame_popup_action"])
    Object.assign(answers, { [command]: null });
Object.assign(answers, { speech: 200, overlay_get_runtime_snapshot: { visibleOverlays: ["overlay-draft-team"] } });
Object.assign(events, { "tarn:overlay-runtime-snapshot": [{ presentation: "live_minimal", visibleOverlays: ["overlay-draft-team"] }] });

// Half an hour passes in two seconds.
const speed = 1000;
const { now } = Date;
const { setTimeout: inTime, setInterval: eachTime } = window;
const begin = now();
Date.now = () => begin + speed * (now() - begin);
const steady = performance.now.bind(performance), steadyBegin = steady();
performance.now = () => steadyBegin + speed * (steady() - steadyBegin);
Object.assign(window, {
    setTimeout: (work: () => void, ms = 0) => inTime(work, ms / speed),
    setInterval: (work: () => void, ms = 0) => eachTime(work, ms / speed),
});
const sleep = (ms: number) => new Promise((awake) => inTime(awake, ms));

const errors: string[] = [];
addEventListener("error", ({ message }) => errors.push(message));
addEventListener("unhandledrejection", ({ reason }) => errors.push(String(reason)));

let drawings = 0;
const { diffed } = options;
options.diffed = (drawn) => {
    drawings += 1;
    diffed?.(drawn);
};

export const live = async () => {
    play({ address: "", answers, events }, "en-US");
    await overlayPages[new URLSearchParams(location.search).get("page")!]!();
    await sleep(200);
    const inUse = drawings;
    tell("tarn:overlay-runtime-snapshot", [{ presentation: "", visibleOverlays: [] }]);
    await sleep(1500); // what had its time is over
    const before = drawings;
    await sleep(500);
    return { inUse, atRest: drawings - before, errors };
};
