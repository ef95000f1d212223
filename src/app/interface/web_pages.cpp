#include "app/interface/web_pages.h"

#include "app/app.h"
#include "base/text.h"
#include "platform/process.h"

namespace quv {

void open_url(App& app, const std::string& address) {
    // The page is opened in the background because the system searches folders for the browser.
    // These folders may be on a network disk that doesn't respond.
    app.jobs.start<Outcome>(
        {.label = "Opening a web page"}, [address] { return platform::open_in_browser(address); },
        [address](App& app, std::optional<Outcome> opened) {
            if (!opened) return;
            *opened ? app.say(message("Opened {} in your browser.", address))
                    : app.say(Failure{message("Could not open {}: {}", address, opened->reason())});
        });
}

}  // namespace quv
