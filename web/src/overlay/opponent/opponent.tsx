import { useLayoutEffect, useState } from "preact/hooks";
import { championNamed } from "../../shared/champion_keys";
import { withSteadyEnd } from "../../shared/clock";
import { useEnd, useEvent } from "../../shared/hooks";
import { useTexts } from "../../shared/texts";
import { Panel } from "../panel";
import { aboveAbilities } from "./own_skills";
import { type CoachReference, cooldownsOf, opponentOf, starterOf, upgradeOf } from "./reference";
import { SpellsAndItems } from "./spells_and_items";
import * as texts from "./texts";

/** It comes anew every second, and isn't true any more once that ends. */
const useReference = () => {
    const [reference, setReference] = useState<CoachReference | null>(null);
    useEvent<CoachReference>("tarn:coach-reference-update", (latest) => setReference(withSteadyEnd(latest)));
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
    const upgrade = reference && upgradeOf(reference);
    const isOverlooked = useOverlooked(upgrade?.opportunityKey);
    if (!reference) return null;
    const { ownSkillHud: hud } = reference;
    const points = isOverlooked && upgrade && t.points(upgrade.unspentPoints, upgrade.recommendedSlot);
    const opponent = opponentOf(reference);
    const cooldowns = opponent ? cooldownsOf(reference) : [];
    const starter = starterOf(reference);
    const isKnown = cooldowns.length > 0 || starter.length > 0 || (points && !hud); // a name alone is in the way
    return (
        <>
            {isKnown && (
                <Panel list id="starter-reference" class="opponent">
                    {opponent && <li>{t.against(championNamed(opponent.key, opponent.name))}</li>}
                    {starter.length > 0 && <li>{t.starter}</li>}
                    <SpellsAndItems cooldowns={cooldowns} items={starter} />
                    {points && !hud && <li class="points">{points}</li>}
                </Panel>
            )}
            {points && hud && (
                <Panel id="starter-reference" surface="mayhem-build" at={aboveAbilities(hud, innerWidth)} class="skill-points">
                    {points}
                </Panel>
            )}
        </>
    );
};
