import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { useEvent } from "../shared/hooks";
import { native } from "../shared/native";
import { Button } from "../shared/parts";
import { useTexts } from "../shared/texts";
import * as texts from "./texts";

interface Request {
    requestId: number;
    trayAvailable: boolean;
}

/** Asks what closing the window should mean. When this page doesn't say in time that it asks, the program does. */
export const ClosePrompt = () => {
    const t = useTexts(texts);
    const [request, setRequest] = useState<Request | null>(null);
    const dialog = useRef<HTMLDialogElement>(null);

    useEvent<Request>("tarn:main-close-requested", async (asked) => {
        const { requestId } = asked;
        const { accepted } = await native.invoke<{ accepted: boolean }>("window_close_prompt_ack", { requestId });
        if (accepted) setRequest(asked);
    });
    useLayoutEffect(() => {
        if (request) dialog.current!.showModal();
    }, [request]);
    if (!request) return null;

    const choose = async (choice: "minimize" | "exit" | "cancel") => {
        await native.invoke("window_close_prompt_resolve", { requestId: request.requestId, choice });
        dialog.current!.close(); // gives the focus back
        setRequest(null);
    };
    return (
        <dialog ref={dialog} onCancel={(event) => (event.preventDefault(), choose("cancel"))}>
            <h2>{t.closeTitle}</h2>
            <p>{request.trayAvailable ? t.closeToTray : t.closeToTaskbar}</p>
            <menu>
                <Button do={() => choose("cancel")}>{t.cancel}</Button>
                <Button do={() => choose("exit")}>{t.quit}</Button>
                <Button main first do={() => choose("minimize")}>
                    {t.minimise}
                </Button>
            </menu>
        </dialog>
    );
};
