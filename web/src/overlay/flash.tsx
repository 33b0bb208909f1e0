import { call } from "../shared/call";
import { source, useSource } from "../shared/source";
import { useTexts } from "../shared/texts";
import { arriving, useRunning } from "./capsules";
import { type Capsule, nameOf, timeLeft } from "./countdowns";
import { Panel } from "./panel";
import { texts } from "./texts";

interface Flash extends Capsule {
    champion: string;
}

const flashes = source<{ timers: Flash[] }>({
    ask: "coach_voice_control",
    args: { payload: { op: "flash_state" } },
    event: "tarn:coach-flash-timers-update",
    brings: "value",
    arrived: arriving,
});

const change = (op: string, { champion, role }: Flash, deltaSeconds?: number) =>
    void call("coach_voice_control", { payload: { op, champion, role, deltaSeconds } }).catch(reportError);
const stepSeconds = 5;

/** When enemies have Flash again: an estimate, since it rests on what the player said, and his to correct. */
export const Flashes = ({ locale }: { locale: string }) => {
    const t = useTexts(texts);
    const { value } = useSource(flashes, ({ timers }) => timers);
    const { running, now } = useRunning(value ?? []);
    if (!running.length) return null;
    return (
        <Panel list id="flash-timers" class="countdowns">
            {running.map((flash) => (
                <li key={flash.id}>
                    <button
                        id={flash.id}
                        aria-label={t.forget}
                        onClick={() => change("clear_flash", flash)}
                        onWheel={({ deltaY }) => change("adjust_flash", flash, deltaY < 0 ? stepSeconds : -stepSeconds)}
                    >
                        ×
                    </button>
                    <span>{nameOf({ ...flash, show: "champion" }, locale)}</span> <span>{t.flash}</span> <b>~{timeLeft(flash, now)}</b>
                </li>
            ))}
        </Panel>
    );
};
