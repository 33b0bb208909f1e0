export const zh = {
    title: "训练目标",
    choose: "选择目标",
    question: "这局要练吗？",
    accept: "这局练",
    skip: "这局不练",
    streak: (times: number, matches: number, now: number) => `一局做到 ${times} 次算达标。连续 ${matches} 局达标就进入下一级，现在连续 ${now} 局。`,
    done: "这个目标已经练成。",
    outcomes: { completed: "达标", missed: "未达标", unassessed: "资料不足", not_triggered: "没有机会" },
    weeks: [
        (met: number, counted: number) => `本周 ${counted} 局里有 ${met} 局达标。`,
        (met: number, counted: number) => `上周 ${counted} 局里有 ${met} 局达标。`,
    ],
    errors: {
        training_challenge_draft_changed: "选人已经结束。",
        training_challenge_role_changed: "这局的位置不适合这个目标。",
        inactive_training_challenge: "你已经换了目标，请再试一次。",
    } as Partial<Record<string, string>>,
};

const count = (met: number, counted: number) => `${met} of ${counted} ${counted === 1 ? "match" : "matches"}`;

export const en: typeof zh = {
    title: "Training goal",
    choose: "Choose a goal",
    question: "Train in this match?",
    accept: "Yes, train",
    skip: "Not this time",
    streak: (times, matches, now) =>
        `A match counts when you do it ${times === 1 ? "once" : `${times} times`}. ${matches} such matches in a row lead to the next level. You have ${now}.`,
    done: "You have mastered this goal.",
    outcomes: { completed: "Met", missed: "Not met", unassessed: "Too little known", not_triggered: "No chance came" },
    weeks: [
        (met, counted) => `This week you met it in ${count(met, counted)}.`,
        (met, counted) => `Last week you met it in ${count(met, counted)}.`,
    ],
    errors: {
        training_challenge_draft_changed: "Champion select is over.",
        training_challenge_role_changed: "Your role doesn't fit this goal.",
        inactive_training_challenge: "You have changed your goal. Please try again.",
    },
};
