package app.orvo.mobile;

import android.app.Activity;
import android.content.Intent;
import android.os.Bundle;
import expo.modules.sharing.SharingSingleton;

/**
 * A screen that the system has ended opens again with what first opened it: an invitation would be asked about each time, and files
 * that another app had shared would come long after they were sent. Once the app has them, it opens as from its icon.
 */
final class OpenedOnce {
  private static final String WAITS = "app.orvo.mobile.SHARED_FILES_WAIT";

  static void open(Activity activity, Bundle saved) {
    // From the list of recent apps nothing comes with the right to read it.
    boolean isFromHistory = (activity.getIntent().getFlags() & Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY) != 0;
    boolean isNew = saved == null || saved.getBoolean(WAITS);
    if (isFromHistory || !isNew) activity.setIntent(new Intent(Intent.ACTION_MAIN));
  }

  static void save(Bundle state) {
    state.putBoolean(WAITS, SharingSingleton.INSTANCE.getIntent() != null);
  }
}
