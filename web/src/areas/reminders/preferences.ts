import { call } from "../../shared/call";
import { source } from "../../shared/source";

interface Preferences {
    reminderDensity: "quiet" | "standard" | "detailed";
    reminderLightEnabled: boolean;
    laneRecallLightEnabled: boolean;
    /** Reminders that say something else in each situation. */
    reminderMultiEnabled: boolean;
    /** What the coach doesn't tell by itself. */
    disabledSystemReminders: readonly string[];
}

export const preferences = source<Preferences>({
    ask: "settings_get_reminder_preferences",
    event: "tarn:reminder-preferences-updated",
    brings: "value",
    everyones: true,
});

export const changePreferences = (payload: Partial<Preferences>) =>
    call<Preferences>("settings_update_reminder_preferences", { payload });
