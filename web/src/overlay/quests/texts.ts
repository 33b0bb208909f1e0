import type { Labels } from "./quests";

// Nothing is said of a role or a kind of match for which there are never any tasks, nor of a service without them: the
// panel's setting says that.
export const zh = {
    reasons: {
        auth_required: "登录后才有对局任务",
        backend_unavailable: "暂时拿不到本局任务",
        disabled_by_feature_flag: "对局任务已关闭",
        insufficient_runtime_data: "下一批任务还没准备好",
        low_confidence: "局势不明，暂无任务",
        missing_fact_pack: "本局任务还没准备好",
        phase_expired: "前期任务已结束",
        planner_error: "本局没有任务",
    } as Record<string, string>,
    won: (task: string, points: number) => `${task} +${points} 分`,
    rating: (points: number, grade?: string) => (grade ? `${points}分·${grade}` : `${points}分`),
    points: (points: number) => `${points} 分`,
    phases: { early_plan: "前期任务", post_laning_plan: "后期任务" } as Partial<Record<string, string>>,
    phaseRated: (phase: string, grade: string) => `${phase}：${grade}`,
    readiness: { can_take: "可以打", wait_for_team: "等队友", watch: "先观察", do_not_take: "别接", unknown: "信息不足" },
};
export const en: typeof zh = {
    reasons: {
        auth_required: "Sign in to get tasks",
        backend_unavailable: "Tasks can't be loaded",
        disabled_by_feature_flag: "Tasks are switched off",
        insufficient_runtime_data: "Next tasks aren't ready",
        low_confidence: "No tasks: too much is open",
        missing_fact_pack: "Tasks aren't ready yet",
        phase_expired: "The early tasks are over",
        planner_error: "No tasks in this match",
    },
    won: (task, points) => `${task} +${points}`,
    rating: (points, grade) => (grade ? `${points} · ${grade}` : `${points}`),
    points: (points) => (points === 1 ? "1 point" : `${points} points`),
    phases: { early_plan: "Early tasks", post_laning_plan: "Later tasks" },
    phaseRated: (phase, grade) => `${phase}: ${grade}`,
    readiness: {
        can_take: "You can take this fight",
        wait_for_team: "Wait for your team",
        watch: "Watch, don't begin",
        do_not_take: "Don't take this fight",
        unknown: "Too little is known",
    },
};

/** The program tells these in Chinese only. */
export const englishLabels: Labels = {
    核心: "Core",
    重点: "Focus",
    挑战: "Challenge",
    保底: "Basics",
    时机: "Timing",
    任务: "Task",
    表现优秀: "Excellent",
    表现良好: "Good",
    已达标: "On target",
    推进中: "Under way",
    未起步: "Not begun",
    指导: "Guidance",
    计划中: "Planned",
    保持中: "Holding",
    待结算: "Not rated yet",
    待3分钟: "Rated from 3:00",
    待8分钟: "Rated from 8:00",
    待14分钟: "Rated from 14:00",
    观察中: "Too little is known",
    待3分钟开始: "Begins at 3:00",
    压线消耗转塔皮: "Push and poke, then take plates",
    反手控草压位置: "Hold the brush, answer their engage",
    压血转下路突破: "Wear them down, then break through",
    化解先手后反压: "Stop their engage, then push back",
    保血量接线: "Stay healthy and farm",
    线稳再短游: "Short roams once the wave is safe",
    压血但防强开: "Trade, but beware of their engage",
    短爆发换血: "Short trades in bursts",
};
