/*
 * Compiles the plugin's Java source against small stubs and runs it against an HTTP server inside
 * the test, which answers properly, refuses, breaks off or falls silent. Stubs, caller, compiled
 * classes and downloads share one temporary folder. A separate Java process prints what the app
 * would hear, while the server notes each order that reaches it. The test then compares the
 * printed text, the noted orders and the files left in the folder.
 */
import { execFile, spawnSync } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'
import { root } from '../install.mjs'
import { write } from './edit'

/**
 * Without a JDK `spawnSync` doesn't throw: its status is null, so the test is skipped instead of
 * failing.
 */
const hasJdk = spawnSync('javac', ['-version']).status === 0

/** As much of Android and Capacitor as the plugin uses. */
const stubs: Record<string, string> = {
  'android/net/Uri': `public class Uri {
    private final String text;
    private Uri(String text) { this.text = text; }
    public static Uri parse(String text) { return new Uri(text); }
    public String getPath() { return java.net.URI.create(text).getPath(); }
  }`,
  'com/getcapacitor/JSObject': `public class JSObject extends java.util.TreeMap<String, Object> {
    public JSObject put(String key, int value) { super.put(key, value); return this; }
    public JSObject put(String key, String value) { super.put(key, value); return this; }
    public JSObject put(String key, Object value) { super.put(key, value); return this; }
    public String getString(String key) { return (String) get(key); }
    public java.util.Iterator<String> keys() { return keySet().iterator(); }
  }`,
  'com/getcapacitor/PluginCall': `public class PluginCall {
    public final JSObject data = new JSObject();
    public final java.util.concurrent.CompletableFuture<String> answer = new java.util.concurrent.CompletableFuture<>();
    public String getString(String name) { return data.getString(name); }
    public String getString(String name, String otherwise) { return (String) data.getOrDefault(name, otherwise); }
    public Integer getInt(String name, Integer otherwise) { return (Integer) data.getOrDefault(name, otherwise); }
    public JSObject getObject(String name, JSObject otherwise) { return otherwise; }
    public void resolve(JSObject data) { answer.complete("resolved " + data); }
    public void reject(String message) { answer.complete("rejected " + message); }
    public void reject(String message, String code) { answer.complete("rejected " + code); }
  }`,
  'com/getcapacitor/Plugin': `public class Plugin {
    protected void notifyListeners(String event, JSObject data) { System.out.println(event + " " + data); }
  }`,
  'com/getcapacitor/PluginMethod': 'public @interface PluginMethod {}',
  'com/getcapacitor/annotation/CapacitorPlugin': 'public @interface CapacitorPlugin { String name(); }',
}

/** Downloads each named file of a server into a folder, then sends orders, and tells what the app would hear. */
const caller = `public class Caller {
  public static void main(String[] words) throws Exception {
    for (String name : words[2].split(",")) {
      com.getcapacitor.PluginCall call = new com.getcapacitor.PluginCall();
      call.data.put("timeout", 1000).put("url", words[0] + name).put("path", words[1] + name);
      new ExactTextPlugin().download(call);
      System.out.println(name + ": " + call.answer.get());
    }
    for (String name : new String[] { "answered", "refused", "unanswered" }) {
      com.getcapacitor.PluginCall call = new com.getcapacitor.PluginCall();
      call.data.put("timeout", 1000).put("method", "POST").put("url", words[0] + name).put("body", "{}");
      new ExactTextPlugin().request(call);
      System.out.println(name + ": " + call.answer.get());
    }
    System.exit(0);
  }
}`

const patience = { timeout: 60_000 } // two starts of Java, on a busy machine

test.skipIf(!hasJdk)("Android's plugin keeps whole downloads alone, and sends an order once", patience, async () => {
  const folder = mkdtempSync(join(tmpdir(), 'plugin-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const sources = { ...stubs, 'com/suhecang/buyer/Caller': caller }
  // The package line comes from the key, so the stubs carry none: `android/net/Uri` loses `/Uri`
  // and gives `package android.net;`. A key has to end in the name of its public class, or javac
  // refuses the file.
  const files = Object.entries(sources).map(([name, code]) => {
    write(`${folder}/${name}.java`, `package ${name.replace(/\/\w+$/, '').replaceAll('/', '.')};\n${code}`)
    return `${folder}/${name}.java`
  })
  const plugin = `${root}scripts/phone/native/ExactTextPlugin.java`
  const compiled = spawnSync('javac', ['-d', folder, ...files, plugin], { encoding: 'utf8' })
  // Warnings and notes go to stderr as well, so even a compilation that succeeds fails here when
  // javac remarks on something.
  expect(compiled.stderr).toBe('')

  const orders: string[] = []
  const server = createServer(({ url = '', method }, answer) => {
    if (method === 'POST') {
      orders.push(url)
      // The order has arrived and is noted, but its sender gets no answer. A second try would show
      // as another entry in `orders`.
      if (url === '/unanswered') return answer.destroy()
      // This id is above 2^53: read as a JavaScript number it would lose its last digits, so the
      // text has to arrive unparsed.
      return answer.writeHead(url === '/refused' ? 401 : 200).end('{"id":1900000000000000001}')
    }
    // Five bytes are promised each time, the length of `whole`. `/cut` sends two and closes,
    // `/stuck` sends two and stays open until the caller's 1000 ms run out, and `/gone` sends all
    // five, so that only its status tells it apart.
    answer.writeHead(url === '/gone' ? 404 : 200, { 'content-length': 5 })
    if (url === '/cut') answer.write('wh', () => answer.destroy())
    else if (url === '/stuck') answer.write('wh')
    else answer.end('whole')
  })
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening))
  // `/stuck` is never ended by the server, and `close` alone would wait for such a connection.
  onTestFinished(() => void server.closeAllConnections())
  onTestFinished(() => void server.close())
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  // This call must not block: the server runs in this same process and could not answer Java
  // during a `spawnSync`. An exit code other than 0 rejects the promise and fails the test.
  const { stdout } = await promisify(execFile)('java', [
    ...['-cp', folder, 'com.suhecang.buyer.Caller'],
    ...[address, `file://${folder}/`, 'whole,gone,cut,stuck'],
  ])
  // The lines have to follow each other directly, so a progress event for `gone` between them
  // would fail. A 404 resolves with its status and is no rejection.
  expect(stdout).toContain(
    `progress {url=${address}whole}\nwhole: resolved {status=200}\ngone: resolved {status=404}\n`,
  )
  // `[^]*` also spans line breaks, which leaves room for progress lines between the two. How `cut`
  // is worded stays open, but `stuck` has to give exactly `TIMEOUT`.
  expect(stdout).toMatch(/\ncut: rejected .+[^]*\nstuck: rejected TIMEOUT\n/)
  // The stub of `JSObject` is a `TreeMap`, so keys print in alphabetical order: headers, status,
  // text.
  expect(stdout).toMatch(/\nanswered: resolved {headers={.*Date=.+}, status=200, text={"id":1900000000000000001}}\n/)
  expect(stdout).toMatch(/\nrefused: resolved {.+, status=401, .+\nunanswered: rejected .+\n$/)
  // Exact equality checks the number and the sequence: no order is missing, repeated or sent
  // early.
  expect(orders).toEqual(['/answered', '/refused', '/unanswered'])
  expect(readFileSync(`${folder}/whole`, 'utf8')).toBe('whole')
  // One file that matches is enough for the list to contain the pattern, so this passes only when
  // none of the three names is there.
  expect(readdirSync(folder)).not.toEqual(expect.arrayContaining([expect.stringMatching(/^(gone|cut|stuck)$/)]))
})
