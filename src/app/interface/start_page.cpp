/*
 * Opens the start page and refreshes the recent files with it.
 */
#include "app/interface/start_page.h"

#include "app/app.h"
#include "app/files/recent_files.h"

namespace quv::start_page {

void open(App& app) {
    app.start_page->open = true;
    recent_files::refresh(app);
}

}  // namespace quv::start_page
