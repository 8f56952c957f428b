import android.content.ComponentName;
import android.content.Intent;
import com.getcapacitor.JSObject;
import com.getcapacitor.Plugin;
import com.getcapacitor.PluginCall;
import com.getcapacitor.PluginMethod;
import com.getcapacitor.annotation.CapacitorPlugin;

/** Some makers of phones stop apps until the user allows them to start by themselves: notifications come late there. */
@CapacitorPlugin(name = "Autostart")
public class AutostartPlugin extends Plugin {

    /** Where each maker lets users allow it. */
    private static final String[][] SCREENS = {
        { "com.miui.securitycenter", "com.miui.permcenter.autostart.AutoStartManagementActivity" },
        { "com.huawei.systemmanager", "com.huawei.systemmanager.startupmgr.ui.StartupNormalAppListActivity" },
        { "com.hihonor.systemmanager", "com.hihonor.systemmanager.startupmgr.ui.StartupNormalAppListActivity" },
        { "com.coloros.safecenter", "com.coloros.safecenter.permission.startup.StartupAppListActivity" },
        { "com.vivo.permissionmanager", "com.vivo.permissionmanager.activity.BgStartUpManagerActivity" },
    };

    private Intent findSettings() {
        for (String[] screen : SCREENS) {
            Intent intent = new Intent().setComponent(new ComponentName(screen[0], screen[1]));
            if (intent.resolveActivity(getContext().getPackageManager()) != null) return intent;
        }
        return null;
    }

    @PluginMethod
    public void isAvailable(PluginCall call) {
        call.resolve(new JSObject().put("available", findSettings() != null));
    }

    @PluginMethod
    public void openSettings(PluginCall call) {
        try {
            getActivity().startActivity(findSettings());
            call.resolve();
        } catch (RuntimeException exception) {
            call.reject("The settings can't be opened", exception);
        }
    }
}
