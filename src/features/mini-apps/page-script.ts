/** What every page runs before its own scripts; it finds what `bootScript` says of its app and its place. */
export const pageScript = `(function(){
var me=window.__ORVO_MOBILE__,listeners=[];
Object.keys(me.theme.vars).forEach(function(name){document.documentElement.style.setProperty(name,me.theme.vars[name])});
window.OrvoMobile={env:me.env,bridge:me.bridge,pluginId:me.pluginId,capabilities:me.capabilities,online:window.__ORVO_INITIAL_ONLINE__,
pages:function(){return me.pages.slice()},onPageChange:function(listener){listeners.push(listener)}};
})();`;
