package app.orvo.mobile;

import android.app.Activity;
import android.content.Intent;
import android.os.Bundle;
import expo.modules.sharing.SharingSingleton;

/**
 * A screen that the system has ended opens again with what first opened it: files that another app had shared would come each time,
 * long after they were sent. Once the app has taken them in, it opens as from its icon.
 */
final class SharedOnce {
  private static final String TAKEN = "app.orvo.mobile.SHARED_FILES_TAKEN";

  static void open(Activity activity, Bundle saved) {
    Intent intent = activity.getIntent();
    boolean isShared = Intent.ACTION_SEND.equals(intent.getAction()) || Intent.ACTION_SEND_MULTIPLE.equals(intent.getAction());
    // From the list of recent apps they come without the right to read them.
    boolean isOld = (intent.getFlags() & Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY) != 0 || (saved != null && saved.getBoolean(TAKEN));
    if (isShared && isOld) activity.setIntent(new Intent(Intent.ACTION_MAIN));
  }

  static void save(Bundle state) {
    state.putBoolean(TAKEN, SharingSingleton.INSTANCE.getIntent() == null);
  }
}
