// What our own Java and the packages' needs of Android to be compiled, and as much of its behaviour as the tests look at.

export const stubs: Readonly<Record<string, string>> = {
  'android.app.Activity': `public class Activity extends android.content.Context {
    private android.content.Intent intent;
    public android.content.Intent getIntent() { return intent; }
    public void setIntent(android.content.Intent intent) { this.intent = intent; }
  }`,
  'android.content.Context': 'public class Context {}',
  'android.content.Intent': `public class Intent {
    public static final String ACTION_MAIN = "main";
    public static final int FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY = 0x00100000;
    private final String action;
    public int flags;
    public Intent(String action) { this.action = action; }
    public String toString() { return action; }
    public int getFlags() { return flags; }
  }`,
  'android.net.Network': 'public class Network { public void bindSocket(java.net.Socket socket) {} }',
  'android.os.Bundle': `public class Bundle {
    private final java.util.Map<String, Boolean> values = new java.util.HashMap<>();
    public boolean getBoolean(String key) { return values.getOrDefault(key, false); }
    public void putBoolean(String key, boolean value) { values.put(key, value); }
  }`,
  'com.asterinet.react.tcpsocket.SSLCertificateHelper': `class SSLCertificateHelper {
    static javax.net.ssl.SSLSocketFactory createCustomTrustedSocketFactory(Object... all) { return null; }
    static javax.net.ssl.SSLSocketFactory createBlindSocketFactory() { return null; }
    static com.facebook.react.bridge.ReadableMap getCertificateInfo(java.net.Socket socket, boolean peer) { return null; }
  }`,
  'com.asterinet.react.tcpsocket.TcpEventListener': `public class TcpEventListener {
    public void onData(int id, byte[] data) {}
    public void onEnd(int id) {}
    public void onWritten(int id, int message, Exception error) {}
    public void onClose(int id, Exception error) {}
    public void onError(int id, Exception error) {}
  }`,
  'com.facebook.react.bridge.ReadableArray': 'public interface ReadableArray { int size(); String getString(int at); }',
  'com.facebook.react.bridge.ReadableMap': `public interface ReadableMap {
    boolean hasKey(String key); String getString(String key); ReadableArray getArray(String key); boolean getBoolean(String key); int getInt(String key);
  }`,
  'com.facebook.react.modules.network.OkHttpClientFactory':
    'public interface OkHttpClientFactory { okhttp3.OkHttpClient createNewNetworkModuleClient(); }',
  'com.facebook.react.modules.network.OkHttpClientProvider': `public class OkHttpClientProvider {
    public static OkHttpClientFactory factory;
    public static void setOkHttpClientFactory(OkHttpClientFactory factory) { OkHttpClientProvider.factory = factory; }
    public static okhttp3.OkHttpClient.Builder createClientBuilder(android.content.Context context) { return new okhttp3.OkHttpClient.Builder(); }
  }`,
  'expo.modules.sharing.SharingSingleton': `public class SharingSingleton {
    public static final SharingSingleton INSTANCE = new SharingSingleton();
    public android.content.Intent intent;
    public android.content.Intent getIntent() { return intent; }
  }`,
  'okhttp3.ConnectionPool': 'public class ConnectionPool { public void evictAll() { System.out.print("on a new connection, "); } }',
  'okhttp3.Interceptor': `public interface Interceptor {
    Response intercept(Chain chain) throws java.io.IOException;
    interface Chain { Request request(); Response proceed(Request request) throws java.io.IOException; }
  }`,
  'okhttp3.MediaType': 'public class MediaType {}',
  'okhttp3.OkHttpClient': `public class OkHttpClient {
    public Interceptor interceptor;
    public static class Builder {
      private final OkHttpClient client = new OkHttpClient();
      public Builder connectionPool(ConnectionPool pool) { return this; }
      public Builder addInterceptor(Interceptor one) { client.interceptor = one; return this; }
      public OkHttpClient build() { return client; }
    }
  }`,
  'okhttp3.Request': `public class Request {
    private final String method; private final boolean isHttps; private final RequestBody body;
    public Request(String method, boolean isHttps, RequestBody body) { this.method = method; this.isHttps = isHttps; this.body = body; }
    public String method() { return method; }
    public RequestBody body() { return body; }
    public boolean isHttps() { return isHttps; }
    public Builder newBuilder() { return new Builder(); }
    public class Builder {
      private Request next;
      public Builder method(String method, RequestBody body) { next = new Request(method, isHttps, body); return this; }
      public Request build() { return next; }
    }
  }`,
  'okhttp3.RequestBody': `public abstract class RequestBody {
    public static RequestBody create(byte[] content) {
      return new RequestBody() {
        public MediaType contentType() { return null; }
        public long contentLength() { return content.length; }
        public void writeTo(okio.BufferedSink sink) {}
      };
    }
    public boolean isOneShot() { return false; }
    public abstract MediaType contentType();
    public abstract long contentLength() throws java.io.IOException;
    public abstract void writeTo(okio.BufferedSink sink) throws java.io.IOException;
  }`,
  'okhttp3.Response': 'public class Response {}',
  'okio.BufferedSink': 'public interface BufferedSink {}',
};

/** Each prints what a test expects. */
export const programs: Readonly<Record<string, string>> = {
  /** How requests leave. */
  'app.orvo.mobile.Send': `public class Send {
    public static void main(String[] all) throws Exception {
      WritesOnce.install(new android.content.Context());
      okhttp3.OkHttpClient client = com.facebook.react.modules.network.OkHttpClientProvider.factory.createNewNetworkModuleClient();
      for (String method : new String[] {"GET", "POST", "DELETE"}) for (boolean isHttps : new boolean[] {true, false}) {
        okhttp3.Request request = new okhttp3.Request(method, isHttps, method.equals("POST") ? okhttp3.RequestBody.create(new byte[9]) : null);
        System.out.print(method + (isHttps ? " https: " : " http: "));
        client.interceptor.intercept(new okhttp3.Interceptor.Chain() {
          public okhttp3.Request request() { return request; }
          public okhttp3.Response proceed(okhttp3.Request sent) {
            System.out.println(sent.body() != null && sent.body().isOneShot() ? "once" : "again if need be");
            return null;
          }
        });
      }
    }
  }`,
  /** With what a screen opens that another app had opened before. */
  'app.orvo.mobile.OpenAgain': `public class OpenAgain {
    static void open(String when, android.os.Bundle saved, int flags) {
      android.app.Activity activity = new android.app.Activity();
      activity.setIntent(new android.content.Intent("send"));
      activity.getIntent().flags = flags;
      OpenedOnce.open(activity, saved);
      System.out.println(when + ": " + activity.getIntent());
    }
    public static void main(String[] all) {
      open("first", null, 0);
      for (boolean waits : new boolean[] {true, false}) {
        expo.modules.sharing.SharingSingleton.INSTANCE.intent = waits ? new android.content.Intent("send") : null;
        android.os.Bundle saved = new android.os.Bundle();
        OpenedOnce.save(saved);
        open(waits ? "not taken yet" : "taken", saved, 0);
      }
      open("from the recent apps", null, android.content.Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY);
    }
  }`,
  /** Fifty connections, each answered and closed as the app does it. */
  'com.asterinet.react.tcpsocket.CountThreads': `public class CountThreads {
    public static void main(String[] all) throws Exception {
      int before = Thread.activeCount();
      try (java.net.ServerSocket server = new java.net.ServerSocket(0, 50, java.net.InetAddress.getLoopbackAddress())) {
        for (int id = 0; id < 50; id++)
          try (java.net.Socket caller = new java.net.Socket(server.getInetAddress(), server.getLocalPort())) {
            java.util.concurrent.CountDownLatch written = new java.util.concurrent.CountDownLatch(1);
            TcpSocketClient client = new TcpSocketClient(new TcpEventListener() {
              public void onWritten(int id, int message, Exception error) { written.countDown(); }
            }, id, server.accept());
            client.startListening();
            client.write(0, new byte[9]);
            written.await();
            client.destroy();
          }
      }
      for (int tries = 0; tries < 100 && Thread.activeCount() > before; tries++) Thread.sleep(100);
      System.out.println("left: " + (Thread.activeCount() - before));
      System.exit(0);
    }
  }`,
};
