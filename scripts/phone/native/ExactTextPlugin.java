package com.suhecang.buyer;

import com.getcapacitor.JSObject;
import com.getcapacitor.Plugin;
import com.getcapacitor.PluginCall;
import com.getcapacitor.PluginMethod;
import com.getcapacitor.annotation.CapacitorPlugin;
import java.io.ByteArrayOutputStream;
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
 * Sends a request and hands over the answer's text as it came. The official plugins read JSON by themselves, and a web
 * view rounds its large ids then, or they ask for the buyer's files on older phones.
 */
@CapacitorPlugin(name = "ExactText")
public class ExactTextPlugin extends Plugin {

    /** All plugins share one thread, which must not wait for a server. */
    private final ExecutorService threads = Executors.newCachedThreadPool();

    @PluginMethod
    public void request(PluginCall call) {
        threads.execute(() -> {
            try {
                call.resolve(send(call));
            } catch (SocketTimeoutException failure) {
                call.reject("timeout", "TIMEOUT");
            } catch (Exception failure) {
                call.reject(String.valueOf(failure.getMessage()));
            }
        });
    }

    private JSObject send(PluginCall call) throws IOException {
        HttpURLConnection line = (HttpURLConnection) new URL(call.getString("url")).openConnection();
        try {
            int timeout = call.getInt("timeout", 0);
            line.setConnectTimeout(timeout);
            line.setReadTimeout(timeout);
            line.setRequestMethod(call.getString("method"));
            JSObject headers = call.getObject("headers", new JSObject());
            for (Iterator<String> names = headers.keys(); names.hasNext();) {
                String name = names.next();
                line.setRequestProperty(name, headers.getString(name));
            }
            String body = call.getString("body");
            if (body != null) {
                line.setDoOutput(true);
                try (OutputStream out = line.getOutputStream()) {
                    out.write(body.getBytes(StandardCharsets.UTF_8));
                }
            }
            int status = line.getResponseCode();
            JSObject answer = new JSObject();
            answer.put("status", status);
            answer.put("text", read(status < 400 ? line.getInputStream() : line.getErrorStream()));
            return answer;
        } finally {
            line.disconnect();
        }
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
