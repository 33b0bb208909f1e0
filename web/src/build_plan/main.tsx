import { render } from "preact";
import { useState } from "preact/hooks";
import { useEvent } from "../shared/hooks";
import { native } from "../shared/native";
import { followPageSize } from "../shared/page_size";
import { speakIn } from "../shared/texts";
import { BuildPanel } from "./build_plan";
import type { BuildPlan, Presentation } from "./plan";

const Page = ({ first }: { first: BuildPlan | null }) => {
    const [plan, setPlan] = useState(first);
    useEvent<BuildPlan>("tarn:build-plan-update", (now) => setPlan(now));
    useEvent<Presentation>("tarn:build-overlay-style", (presentation) => setPlan((now) => now && { ...now, presentation }));
    if (!plan) return null;
    speakIn(plan.locale);
    document.documentElement.lang = plan.locale;
    return <BuildPanel of={plan} />;
};

followPageSize();
const first = await native.invoke<BuildPlan>("build_plan_get_snapshot").catch(() => null);
render(<Page first={first} />, document.body);
