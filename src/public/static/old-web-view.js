// The app's scripts don't even begin in a Chromium before 87. This one is written for any.
;(function () {
  var found = /Chrome\/(\d+)/.exec(navigator.userAgent)
  var launch = document.querySelector('.host-launch')
  if (!found || Number(found[1]) >= 87 || !launch) return
  var isApp = /; wv\)/.test(navigator.userAgent)
  var text = document.createElement('p')
  text.textContent = isApp
    ? '手机的网页组件版本过低，无法打开。请在应用商店更新“Android System WebView”，或更新手机系统。'
    : '浏览器版本过低，无法打开。请更新浏览器，或换一个浏览器。'
  launch.appendChild(text)
})()
