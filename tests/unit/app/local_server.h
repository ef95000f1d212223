#pragma once

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>
#include <thread>

#include "base/text.h"
#include "variable.h"

namespace quv {

/// A web server on this machine that answers every request with the same text.
class LocalServer {
  public:
    explicit LocalServer(std::string answer) : answer_(std::move(answer)) {
        sockaddr_in place{};
        place.sin_family = AF_INET;
        place.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof place;
        ::bind(socket_, reinterpret_cast<sockaddr*>(&place), size);
        ::listen(socket_, 8);
        ::getsockname(socket_, reinterpret_cast<sockaddr*>(&place), &size);
        port_ = ntohs(place.sin_port);
        thread_ = std::thread([this] { serve(); });
    }
    ~LocalServer() {
        ::shutdown(socket_, SHUT_RDWR);
        thread_.join();
        ::close(socket_);
    }
    static std::string with_status(std::string_view status, std::string_view content,
                                   std::string_view header = "X-Test: 1") {
        return message("HTTP/1.1 {}\r\n{}\r\nContent-Length: {}\r\nConnection: close\r\n\r\n{}",
                       status, header, content.size(), content);
    }
    std::string address() const { return message("http://127.0.0.1:{}/", port_); }
    /// Returns the last request. Must only be called after the answer has arrived, because another
    /// thread writes the request.
    const std::string& request() const { return request_; }

  private:
    static bool is_whole(std::string_view request) {
        constexpr std::string_view length = "Content-Length: ";
        const std::size_t end = request.find("\r\n\r\n"), at = request.find(length);
        if (end == request.npos || at == request.npos) return end != request.npos;
        return request.size() >= end + 4 + std::strtoul(&request[at + length.size()], nullptr, 10);
    }
    void serve() {
        for (int caller; (caller = ::accept(socket_, nullptr, nullptr)) != -1; ::close(caller)) {
            request_.clear();
            char piece[4096];
            while (!is_whole(request_)) {
                const ssize_t got = ::read(caller, piece, sizeof piece);
                if (got <= 0) break;
                request_.append(piece, static_cast<std::size_t>(got));
            }
            // If the server has no answer to give, it keeps the caller waiting until it is shut
            // down.
            if (answer_.empty()) ::accept(socket_, nullptr, nullptr);
            ::send(caller, answer_.data(), answer_.size(), MSG_NOSIGNAL);
        }
    }

    const Variable asked_directly_{"no_proxy", "127.0.0.1"};
    std::string answer_, request_;
    int socket_ = ::socket(AF_INET, SOCK_STREAM, 0);
    int port_ = 0;
    std::thread thread_;
};

}  // namespace quv
