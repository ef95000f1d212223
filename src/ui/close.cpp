/*
 * Removes every close request from the frame's events and passes them on as one call.
 */
#include <algorithm>

#include "ui/frame.h"

namespace quv::ui {

void answer_close_request(Frame& frame) {
    const auto asks = [](const platform::Event& event) {
        return std::holds_alternative<platform::CloseRequest>(event);
    };
    if (std::erase_if(frame.events, asks) > 0) frame.app.request_close();
}

}  // namespace quv::ui
