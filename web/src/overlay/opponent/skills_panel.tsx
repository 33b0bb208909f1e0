import { source, useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { Panel } from "../panel";
import { type EnemySkills, wordsOn } from "./skills";
import { SpellsAndItems } from "./spells_and_items";
import * as texts from "./texts";

const skills = source<EnemySkills>({
    ask: "coach_voice_control",
    args: { payload: { op: "enemy_skill_state" } },
    event: "tarn:coach-enemy-skill-update",
    brings: "value",
});

/** The lane opponent at a glance, before a fight. */
export const OpponentSkills = () => {
    const t = useTexts(texts);
    const { value } = useSource(skills, wordsOn);
    if (!value) return null;
    const { name, level, cooldowns, items } = value;
    return (
        <Panel list id="enemy-skill-reference" class="opponent skills">
            <li class="level">
                {name} <b>{level && t.level(level)}</b>
            </li>
            <SpellsAndItems cooldowns={cooldowns} items={items} />
        </Panel>
    );
};
