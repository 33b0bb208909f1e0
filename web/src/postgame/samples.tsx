import type { Samples } from "../../gallery/sample";
import { Card, type Rating } from "./card";
import type { Debrief, MatchSummary } from "./review";

const card = (debrief: Partial<Debrief> & { smoothModeUsed?: boolean }, given?: Rating, isLost = false): Samples[string] => ({
    style: "postgame",
    size: [560, 560],
    show: () => <Card debrief={{ gameId: 1, success: false, ...debrief }} rated={given && { given, isLost, rate: () => {} }} act={() => {}} fit={() => {}} />,
});
const review = {
    success: true,
    headline: "Your lane won this match; the river nearly lost it",
    positive_feedback: "Ahead by 22 minions at 14:00, without a death in lane.",
    main_issue: "Three of five deaths came in the enemy jungle without vision.",
    focus_point: "Before you cross the river, look for their jungler on the map.",
};

const match: MatchSummary = {
    result: "LOSS",
    seconds: 1930,
    own: { championId: 103, kills: 6, deaths: 5, assists: 9, minions: 214, gold: 13240, damage: 24310 },
    opponent: { championId: 134, kills: 8, deaths: 4, assists: 5, minions: 231, gold: 14105, damage: 27902 },
    scenes: [
        { time: 845, tag: "death", part: "victim", championId: 64 },
        { time: 1267, tag: "multikill", part: "actor", championId: 222 },
        { time: 1702, tag: "baron", taken: "BARON_NASHOR", team: "ENEMY" },
    ],
    reminder: { text: "{item} is ready: look at the river before you push", times: 7 },
};
const noService = { error_code: "not_offered", title: "Match summaries need Tarnivel's online service", match };

const failed = {
    error_code: "POSTGAME_SUMMARY_TIMEOUT",
    title: "Match summary timed out",
    subtitle: "Open the review page to generate it again.",
    ctaLabel: "Open review",
};

export default {
    "without a service": card(noService),
    "the review failed": card({ ...failed, match }),
    "won, and little to tell": card({ match: { ...match, result: "WIN", opponent: null, scenes: [], reminder: undefined } }),
    "review with the result": card({ ...review, match }, {}),
    review: card(review, {}),
    "review, rated": card(review, { rating: "useful" }),
    "review, not useful": card(review, { rating: "not_useful" }),
    "review, a rating that got lost": card(review, {}, true),
    "review, a reason that got lost": card(review, { rating: "not_useful" }, true),
    "review, long": card({
        success: true,
        headline: "打得很稳，但先锋前的回城晚了",
        narrative_review: { body: "前十分钟你把线控在塔前，对手几乎没有换血的机会。".repeat(14) },
    }),
    "review of a match in smooth mode": card({ ...review, main_issue: "", smoothModeUsed: true }),
    "sign in": card({
        promptLogin: true,
        title: "Sign in for your postgame debrief",
        subtitle: "Sign in, and the coach tells you what to do better next time.",
    }),
    "no review": card(failed),
    "in another language": card({
        title: "Review available in another language",
        subtitle: "Open the review page to generate a review in English. Changing language does not generate another review automatically.",
    }),
} satisfies Samples;
