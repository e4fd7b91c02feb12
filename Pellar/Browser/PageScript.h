#pragma once

#include "Platform/JsonName.h"

#include <QString>

// How agents see and work a page: one script, which is told what to do as a value. It runs in a world of its own, where the page's scripts
// can't reach it, and keeps there which element has which number.
namespace PageScript {

// The script's text for a piece of work:
//   {"work": "where"}                                       the host of the page's site, or an empty text
//   {"work": "isPersonal"}                                  whether the page knows who reads it
//   {"work": "read", "after": 12}                           {title, url, text, elements: [{n, kind, label, value}], isPersonal, isPDF},
//                                                           with the 400 elements that are nearest to what is in view. New numbers
//                                                           begin after the one given
//   {"work": "find", "n": 3, "site": …, "look": 0}          the label that was read, null when what was read there is gone, or true while
//                                                           that isn't certain: look again a little later, four times at most
//   {"work": "click", "n": 3, "site": …}                    the element's label, {"program": address} where another program is needed, or
//                                                           null
//   {"work": "type", "n": 3, "site": …, "text": …, "enter": true}    "ok", "password", "choices:…", or null
//   {"work": "scroll", "down": true}                        true
// With "until", a time in milliseconds, nothing is done later than that.
// It returns the JSON text of {"answer": …}, of {"trouble": "…"} when nothing was done, of {"unsure": "…"} when something may have been, of
// {"isMoved": true} when the page is of another site than `site`, of {"isNobodys": true} when it is of none, and of {"file": {title, url}}
// for a file of this computer, which isn't read or worked.
QString call(const Json &work);

}
