import { useLayoutEffect, useState } from "preact/hooks";
import { call } from "./call";
import { useEvent } from "./hooks";
import { native } from "./native";

// Only pages that listen may look which microphones there are. They leave it where Settings finds it, with what the
// player has chosen there.
const known = "microphones";
const chosen = "microphone";
const wanted = "tarn:microphones-wanted";

interface Microphone {
    key: string;
    label: string;
    systemDefault: boolean;
}

export const systemsOwn = "system_default";

/** The one that the player wants to be heard by. Where it is missing, the program takes the system's. */
export const chosenMicrophone = () => localStorage.getItem(chosen) ?? systemsOwn;

const look = async () => {
    const { devices } = await call<{ devices: Microphone[] }>("companion_voice_input_device_catalog");
    localStorage.setItem(known, JSON.stringify(devices.filter(({ key }) => key !== systemsOwn)));
};

/** Looks now and then, and whenever Settings wants to know. The overlay may do so only while the game runs. */
export const useLookForMicrophones = () => {
    const lookNow = () => void look().catch(() => {});
    useLayoutEffect(lookNow, []);
    useEvent("tarn:gameflow-phase", lookNow);
    useEvent(wanted, lookNow);
};

/** Those that were there when somebody looked last. */
export const useMicrophones = () => {
    const [, draw] = useState(0);
    const drawAgain = () => draw((times) => times + 1);
    useLayoutEffect(() => {
        addEventListener("storage", drawAgain);
        void native.emit(wanted, []).catch(reportError);
        return () => removeEventListener("storage", drawAgain);
    }, []);
    const choose = (key: string) => {
        localStorage.setItem(chosen, key);
        drawAgain();
    };
    return { microphones: JSON.parse(localStorage.getItem(known) ?? "[]") as Microphone[], chosen: chosenMicrophone(), choose };
};
