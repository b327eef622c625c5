/**
 * Some people let their browser store nothing. Then nobody stays signed in from one page to the next, and the page's
 * other scripts end at once: they leave this text alone.
 */
try {
  localStorage.getItem('')
} catch {
  document.body.textContent = '请在浏览器设置中允许保存数据（Cookie），然后刷新页面'
  document.body.style.cssText = 'box-sizing: border-box; padding: 20vh 24px'
}

export {}
