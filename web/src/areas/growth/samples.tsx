import { clickOn, never, refused, type Samples } from "../../../gallery/sample";

const address = "/growth";
const none = { matches: 0, deaths: 0 };
const noJungle = { matches: 0, top: 0, mid: 0, bot: 0, earlyMatches: 0, counters: 0 };
const nothing = { top: none, mid: none, adc: none, support: none, jungle: noJungle, backfillPending: false };
const full = {
    top: { matches: 84, deaths: 101 },
    mid: { matches: 31, deaths: 22 },
    adc: none,
    support: { matches: 1, deaths: 2 },
    jungle: { matches: 46, top: 31, mid: 52, bot: 70, earlyMatches: 17, counters: 21 },
    backfillPending: false,
};
const answering = (answer: unknown) => ({ address, answers: { growth_gank_get_summary: answer } });

export default {
    full: { ...answering(full), everyScale: true },
    "still reading": answering({ ...nothing, top: { matches: 12, deaths: 9 }, backfillPending: true }),
    "no matches": answering(nothing),
    "client closed": answering(refused("current account unavailable")),
    loading: answering(never),
    "tried again": {
        ...answering(({ resetFailures }: { resetFailures: boolean }) => (resetFailures ? full : refused("disk I/O error"))),
        after: clickOn(".state.failed button"),
    },
} satisfies Samples;
