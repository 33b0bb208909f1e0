import type { Samples } from "../../gallery/sample";
import { type AugmentOffer, Augments } from "./augments";
import { Heroes } from "./heroes";

const cards = [500, 800, 1100].map((x, offeredIndex) => ({ offeredIndex, absoluteRect: { x, y: 300, width: 260, height: 420 } }));
const augments = (entries: object[], more: object = {}): Samples[string] => {
    const offer = {
        presentation: "overlay_mayhem_augments",
        currentAugments: entries.map((entry, offeredIndex) => ({ offeredIndex, ...entry })),
        runtime: { panelVisible: true, debug: { overlayBounds: { x: 488, y: 536, width: 884, height: 216 }, cards }, ...more },
    } as AugmentOffer;
    return { style: "mayhem", size: [884, 216], show: () => <Augments offer={offer} /> };
};
const heroes = (grades: string[]): Samples[string] => {
    const currentHeroes = grades.map((display_grade, id) => ({ id, display_grade, offeredIndex: id }));
    const offer = { presentation: "overlay_mayhem_draft_heroes", currentHeroes, runtime: { draftSlotCount: 10, draftSlotGapPx: 18 } };
    return { style: "mayhem", size: [722, 32], show: () => <Heroes offer={offer} /> };
};

export default {
    graded: augments([{ grade: "B" }, { grade: "S" }, { grade: "A" }]),
    "being worked out": augments([{ loading: true }, { grade: "A" }, { no_data: true }]),
    "nobody answers": augments([{ no_data: true }, { no_data: true }, { no_data: true }], { choiceUnavailable: true }),
    "champions to take": heroes(["B", "S", "?", "A", "C", "S", "D"]),
} satisfies Samples;
