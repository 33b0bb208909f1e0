import { useLayoutEffect, useState } from "preact/hooks";
import { useEvent } from "../shared/hooks";
import { readingMs } from "../shared/reading_time";
import { openTextBox, showPanel } from "./panel_window";
import { tell } from "./runtime";

/** Closes the text box once the player has read it while he plays. He may be busy, so he has twice the time. */
export const useReading = (text: string, isOpen: boolean) => {
    const [plays, setPlays] = useState(false);
    const [writes, setWrites] = useState(document.hasFocus());
    useEvent("tarn:companion-plays-on", () => {
        setPlays(true);
        void tell("tarn:companion-writing", false).catch(reportError); // who has opened it tells it only now what for
    });
    useEvent("tarn:companion-input-focus-request", () => setPlays(false));
    // Who opens it for that can't tell a page that isn't there yet.
    useLayoutEffect(() => void openTextBox().then((box) => box?.focusable === false && setPlays(true)).catch(reportError), []);
    useLayoutEffect(() => {
        const stay = () => setWrites(true);
        const leave = () => setWrites(false);
        addEventListener("focus", stay);
        addEventListener("blur", leave);
        return () => {
            removeEventListener("focus", stay);
            removeEventListener("blur", leave);
        };
    }, []);
    const isRead = plays && !writes && !isOpen;
    useLayoutEffect(() => {
        if (!isRead) return;
        const timer = setTimeout(() => void showPanel("input_panel", false).catch(reportError), 2 * readingMs(text));
        return () => clearTimeout(timer);
    }, [isRead, text]);
};
