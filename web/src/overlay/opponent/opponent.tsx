import { useLayoutEffect, useState } from "preact/hooks";
import { championNamed } from "../../shared/champion_keys";
import { withSteadyEnd } from "../../shared/clock";
import { useEnd, useEvent } from "../../shared/hooks";
import { useTexts } from "../../shared/texts";
import { Panel } from "../panel";
import { type CoachReference, cooldownsOf, starterOf } from "./reference";
import { SpellsAndItems } from "./spells_and_items";
import * as texts from "./texts";

/** It comes anew every second, and isn't true any more once that ends. */
const useReference = () => {
    const [reference, setReference] = useState<CoachReference | null>(null);
    useEvent<CoachReference>("tarn:coach-reference-update", (latest) => setReference(latest.show ? withSteadyEnd(latest) : null));
    useEnd(reference?.expiresAtMs, () => setReference(null));
    return reference;
};

/** Players spend a point as soon as they can. Only who still has it after a while may have overlooked it. */
const useOverlooked = (opportunity?: string) => {
    const overlookedMs = 5000;
    const [overlooked, setOverlooked] = useState<string>();
    useLayoutEffect(() => {
        if (!opportunity) return;
        const timer = setTimeout(() => setOverlooked(opportunity), overlookedMs);
        return () => clearTimeout(timer);
    }, [opportunity]);
    return opportunity !== undefined && opportunity === overlooked;
};

export const Opponent = () => {
    const t = useTexts(texts);
    const reference = useReference();
    const isOverlooked = useOverlooked(reference?.ownSkillUpgrade?.opportunityKey);
    if (!reference?.champion) return null;
    const { champion, championKey = "" } = reference;
    const upgrade = isOverlooked && reference.ownSkillUpgrade;
    const cooldowns = cooldownsOf(reference);
    const starter = starterOf(reference);
    if (!cooldowns.length && !starter.length && !upgrade) return null; // a name alone is in the way
    return (
        <Panel list id="starter-reference" class="opponent">
            <li>{t.against(championNamed(championKey, champion))}</li>
            <SpellsAndItems cooldowns={cooldowns} items={starter} />
            {upgrade && <li class="points">{t.points(upgrade.unspentPoints, upgrade.recommendedSlot)}</li>}
        </Panel>
    );
};
