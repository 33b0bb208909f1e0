import type { Samples } from "../../gallery/sample";
import { currentLocale } from "../shared/texts";
import { Overlay } from "./overlay";

const estimates = (ranges: ([number, number] | null)[]) => ({
    entries: ranges.map((range, i) => ({ slot: "QWER"[i], estimatedAfterUseSecondsRange: range })),
});
const zed = {
    available: true,
    championKey: "zed",
    championName: "影流之主",
    level: 11,
    items: [{ id: 3142 }, { id: 1036 }, { id: 3158 }, { id: 6692 }],
    skillEstimates: estimates([[5, 5], [14, 20], [3, 4], [84, 120]]),
};
const inMatch = { "tarn:overlay-runtime-snapshot": [{ presentation: "live_minimal" }], "tarn:coach-enemy-skill-update": zed };
const timers = (count: number) =>
    ["Drake", "Baron", "Top", "Ward", "Recall"].slice(0, count).map((label, i) => ({ id: label, label, expiresAtMs: Date.now() + 60_000 * (i + 1) }));

export default {
    "lane opponent": {
        style: "overlay",
        size: [1280, 720],
        events: { ...inMatch, "tarn:coach-reminder-timers-update": { timers: timers(5) } },
        show: () => <Overlay first={currentLocale()} />,
    },
    "lane opponent, on both sides": {
        style: "overlay",
        size: [1280, 720],
        events: {
            ...inMatch,
            "tarn:coach-reference-update": [{ show: true, champion: "Zed", expiresAtMs: Date.now() + 60_000, skillEstimates: zed.skillEstimates }],
        },
        show: () => <Overlay first={currentLocale()} />,
    },
} satisfies Samples;
