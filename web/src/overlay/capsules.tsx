import { useLayoutEffect, useState } from "preact/hooks";
import { useEvent } from "../shared/hooks";
import { type Capsule, nameOf, timeLeft } from "./countdowns";
import { Panel } from "./panel";

export const Capsules = ({ locale }: { locale: string }) => {
    const [capsules, setCapsules] = useState<Capsule[]>([]);
    const [now, setNow] = useState(0);
    useEvent<{ timers: Capsule[] }>("tarn:coach-reminder-timers-update", ({ timers }) => {
        setNow(Date.now());
        setCapsules(timers);
    });
    const running = capsules.filter(({ expiresAtMs }) => expiresAtMs > now);
    useLayoutEffect(() => {
        if (!running.length) return;
        const clock = setInterval(() => setNow(Date.now()), 250);
        return () => clearInterval(clock);
    }, [running.length > 0]);

    if (!running.length) return null;
    return (
        <Panel list id="coach-timers" class="capsules">
            {running.map((capsule) => (
                <li key={capsule.id}>
                    {nameOf(capsule, locale)} <b>{timeLeft(capsule, now)}</b>
                </li>
            ))}
        </Panel>
    );
};
