package com.suhecang.buyer;

import android.net.Uri;
import com.getcapacitor.JSObject;
import com.getcapacitor.Plugin;
import com.getcapacitor.PluginCall;
import com.getcapacitor.PluginMethod;
import com.getcapacitor.annotation.CapacitorPlugin;
import java.io.ByteArrayOutputStream;
import java.io.File;
import java.io.FileOutputStream;
import java.io.IOException;
import java.io.InputStream;
import java.io.OutputStream;
import java.net.HttpURLConnection;
import java.net.SocketTimeoutException;
import java.net.URL;
import java.nio.charset.StandardCharsets;
import java.util.Iterator;
import java.util.concurrent.ExecutorService;
import java.util.concurrent.Executors;

/**
 * Sends a request and hands over the answer's text as it came, or keeps it as a file. The official plugins read JSON by
 * themselves, and a web view rounds its large ids then, or they ask for the buyer's files on older phones.
 */
@CapacitorPlugin(name = "ExactText")
public class ExactTextPlugin extends Plugin {

    private interface Task {
        JSObject run() throws Exception;
    }

    /** All plugins share one thread, which must not wait for a server. */
    private final ExecutorService threads = Executors.newCachedThreadPool();

    @PluginMethod
    public void request(PluginCall call) {
        answer(call, () -> send(call));
    }

    @PluginMethod
    public void download(PluginCall call) {
        answer(call, () -> save(call));
    }

    private void answer(PluginCall call, Task task) {
        threads.execute(() -> {
            try {
                call.resolve(task.run());
            } catch (SocketTimeoutException failure) {
                call.reject("timeout", "TIMEOUT");
            } catch (Exception failure) {
                call.reject(String.valueOf(failure.getMessage()));
            }
        });
    }

    private static HttpURLConnection open(PluginCall call) throws IOException {
        HttpURLConnection line = (HttpURLConnection) new URL(call.getString("url")).openConnection();
        int timeout = call.getInt("timeout", 0);
        line.setConnectTimeout(timeout);
        line.setReadTimeout(timeout);
        return line;
    }

    private static JSObject send(PluginCall call) throws IOException {
        HttpURLConnection line = open(call);
        try {
            line.setRequestMethod(call.getString("method"));
            JSObject headers = call.getObject("headers", new JSObject());
            for (Iterator<String> names = headers.keys(); names.hasNext();) {
                String name = names.next();
                line.setRequestProperty(name, headers.getString(name));
            }
            byte[] body = call.getString("body", "").getBytes(StandardCharsets.UTF_8);
            line.setDoOutput(true);
            line.setFixedLengthStreamingMode(body.length); // else a lost answer sends it again, and an order is made twice
            try (OutputStream out = line.getOutputStream()) {
                out.write(body);
            }
            int status = line.getResponseCode();
            JSObject answer = new JSObject();
            answer.put("status", status);
            answer.put("text", read(status < 400 ? line.getInputStream() : line.getErrorStream()));
            JSObject told = new JSObject();
            for (String name : line.getHeaderFields().keySet()) {
                if (name != null) told.put(name, line.getHeaderField(name)); // the status stands under no name
            }
            answer.put("headers", told);
            return answer;
        } finally {
            line.disconnect();
        }
    }

    private JSObject save(PluginCall call) throws IOException {
        HttpURLConnection line = open(call);
        try {
            int status = line.getResponseCode();
            if (status < 300) {
                File file = new File(Uri.parse(call.getString("path")).getPath());
                try (InputStream in = line.getInputStream(); OutputStream out = new FileOutputStream(file)) {
                    long length = copy(in, out, call.getString("url"));
                    long whole = line.getContentLengthLong(); // -1 when the server doesn't tell
                    if (whole >= 0 && length != whole) throw new IOException("The line was cut");
                } catch (IOException failure) {
                    file.delete(); // nobody asks for half a file
                    throw failure;
                }
            }
            JSObject answer = new JSObject();
            answer.put("status", status);
            return answer;
        } finally {
            line.disconnect();
        }
    }

    /** Tells once a second that the file still grows: the app gives up when nothing comes for long. */
    private long copy(InputStream in, OutputStream out, String url) throws IOException {
        long told = 0;
        long whole = 0;
        byte[] part = new byte[65536];
        for (int length; (length = in.read(part)) > 0;) {
            out.write(part, 0, length);
            whole += length;
            long now = System.nanoTime() / 1_000_000_000;
            if (now == told) continue;
            told = now;
            JSObject step = new JSObject();
            step.put("url", url);
            notifyListeners("progress", step);
        }
        return whole;
    }

    /** An empty refusal has no stream. */
    private static String read(InputStream stream) throws IOException {
        if (stream == null) return "";
        try (InputStream in = stream; ByteArrayOutputStream text = new ByteArrayOutputStream()) {
            byte[] part = new byte[8192];
            for (int length; (length = in.read(part)) > 0;) text.write(part, 0, length);
            return text.toString("UTF-8");
        }
    }
}
