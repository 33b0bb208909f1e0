type Brief = Record<string, unknown>;

/** "tarn:opening-brief-update": the plan for the match, or what has become of it. */
export interface PlanUpdate {
    ready?: boolean;
    /** Of the lesson alone: says nothing about the plan. */
    teachingOnly?: boolean;
    openingBriefStatus?: string | null;
    unavailableReason?: string;
    openingBrief?: Brief | null;
    coachPlanPackage?: { userVisible?: Brief | null } | null;
    phase?: string;
    /** Another number, another match or line-up */
    mainlineGeneration?: number;
}

export interface Plan {
    title: string;
    summary: string;
    steps: string[];
    boundary: string;
}

const mostSteps = 4;

const firstText = (brief: Brief, ...keys: string[]) => {
    for (const key of keys) {
        const value = brief[key];
        if (typeof value === "string" && value.trim()) return value.trim();
    }
    return "";
};

/** A step is a text, or a record that has one. */
const stepText = (step: unknown) =>
    typeof step === "string" ? step.trim() : step && typeof step === "object" ? firstText(step as Brief, "text", "title", "label", "summary") : "";

const planIn = (brief: Brief): Plan | null => {
    const steps = brief.steps ?? brief.actions ?? brief.execution;
    const plan = {
        title: firstText(brief, "title", "headline", "mainline", "mainlineTitle", "phaseTitle"),
        summary: firstText(brief, "summary", "description", "primaryTip", "mainlineSummary", "text"),
        steps: Array.isArray(steps) ? steps.map(stepText).filter(Boolean).slice(0, mostSteps) : [],
        boundary: firstText(brief, "boundary", "risk", "riskTip"),
    };
    return plan.title || plan.summary || plan.steps.length ? plan : null;
};

const planOf = ({ openingBrief: brief, coachPlanPackage }: PlanUpdate) => {
    const places = [brief, brief?.userVisible, brief?.user_visible, coachPlanPackage?.userVisible];
    for (const place of places) {
        const plan = place && typeof place === "object" ? planIn(place as Brief) : null;
        if (plan) return plan;
    }
    return null;
};

export interface Planned {
    plan?: Plan | null;
    generation?: number;
    inMatch?: boolean;
    /** Why there is none; a key for each match and phase */
    absence?: { status: string; key: string };
}

/** What is known of the plan after this update. One on display stays until there is another, or another match. */
export const plannedAfter = (before: Planned, update: PlanUpdate): Planned => {
    if (update.teachingOnly) return before;
    const { ready, unavailableReason: reason, openingBriefStatus: status, phase, mainlineGeneration: generation } = update;
    const last = before.generation === generation ? before.plan : null;
    const { inMatch } = before;
    if (ready) return { inMatch, generation, plan: planOf(update) ?? last };
    if (last || !status) return { inMatch, generation, plan: last };
    if (reason) return { inMatch, generation }; // there never is one, as the panel's setting says
    return { inMatch, generation, absence: { status, key: `${generation} ${phase}` } };
};

/** A plan ends with its match. It may be there before the overlay knows that the match has begun. */
export const plannedIn = (before: Planned, isMatch: boolean): Planned => {
    if (isMatch) return before.inMatch ? before : { ...before, inMatch: true };
    return before.inMatch ? {} : before;
};
