/*
 * Answers HTTP requests on a loopback port. bind_local opens the port, and serve starts one thread
 * that accepts connections and another for each connection; there converse reads one request head
 * at a time and hands it to an Exchange. That checks Host, Origin and the token before it reads a
 * body or calls the Door's handlers, then sends text whole or streams a file. The answering
 * methods return whether the connection can carry another request. All connection threads share
 * the Door, so its functions must stand being called from several at once.
 */
#include "app/server/server.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <pthread.h>
#include <sys/socket.h>
#include <sys/uio.h>

#include <array>
#include <boost/asio/buffer.hpp>
#include <boost/asio/error.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/core/span.hpp>
#include <boost/beast/http.hpp>
#include <cerrno>
#include <chrono>
#include <limits>
#include <mutex>
#include <thread>

#include "app/server/send_file.h"
#include "ovr-core/files.h"
#include "ovr-core/log.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr {

// The header only names this type, so it stands outside the unnamed namespace below, where it
// would be a different type. The port is the real one, even when 0 was asked for.
class Listener {
 public:
  Listener(Fd socket, std::uint16_t port) : socket(std::move(socket)), port(port) {}
  const Fd socket;
  const std::uint16_t port;
};

namespace {

namespace beast = boost::beast;
namespace http = boost::beast::http;
using boost::system::error_code;
using Parser = http::request_parser<http::string_body>;
using Request = http::request<http::string_body>;
using Headers = std::vector<std::pair<std::string, std::string>>;

// Counts for API calls, the one place where a body is read: 67,108,864 bytes still pass, one more
// is answered with 413.
constexpr std::uint64_t kLargestBody = 64 * 1024 * 1024;
constexpr std::uint32_t kLargestHead = 64 * 1024;  // cookies of every local site arrive here

std::string_view view(beast::string_view text) { return {text.data(), text.size()}; }

// Reads errno, so it must run before another call can change it.
error_code system_error() { return {errno, boost::system::system_category()}; }

// A connection in the form that Beast reads and writes. It has no time limits: a paused player
// stops reading for hours, and each connection holds up only its own thread.
class Wire {
 public:
  explicit Wire(Fd socket) : socket_(std::move(socket)) {}
  int fd() const { return socket_.get(); }

  template <class Buffers>
  std::size_t read_some(const Buffers& buffers, error_code& error) {
    const boost::asio::mutable_buffer buffer = *boost::asio::buffer_sequence_begin(buffers);
    for (;;) {
      const ssize_t n = ::recv(fd(), buffer.data(), buffer.size(), 0);
      if (n < 0 && errno == EINTR) continue;
      error = n < 0 ? system_error() : error_code();
      // recv gives 0 at the end of the stream, but also for a buffer without room, which is no
      // end. Beast needs the end as an error, or it would go on asking.
      if (n == 0 && buffer.size() > 0) error = boost::asio::error::eof;
      return n < 0 ? 0 : static_cast<std::size_t>(n);
    }
  }
  template <class Buffers>
  std::size_t read_some(const Buffers& buffers) {
    return checked([&](error_code& error) { return read_some(buffers, error); });
  }

  template <class Buffers>
  std::size_t write_some(const Buffers& buffers, error_code& error) {
    // Takes up to 16 pieces in one call, so a head and a short body can leave together. Whatever
    // does not fit or is left over by sendmsg is not lost: from the count returned, Beast knows
    // where to go on.
    std::array<iovec, 16> parts;
    msghdr message{};
    message.msg_iov = parts.data();
    const auto end = boost::asio::buffer_sequence_end(buffers);
    for (auto it = boost::asio::buffer_sequence_begin(buffers);
         it != end && message.msg_iovlen < parts.size(); ++it) {
      const boost::asio::const_buffer buffer = *it;
      parts[message.msg_iovlen++] = {const_cast<void*>(buffer.data()), buffer.size()};
    }
    for (;;) {
      const ssize_t n = ::sendmsg(fd(), &message, MSG_NOSIGNAL);
      if (n < 0 && errno == EINTR) continue;
      error = n < 0 ? system_error() : error_code();
      return n < 0 ? 0 : static_cast<std::size_t>(n);
    }
  }
  template <class Buffers>
  std::size_t write_some(const Buffers& buffers) {
    return checked([&](error_code& error) { return write_some(buffers, error); });
  }

 private:
  template <class Call>
  static std::size_t checked(Call call) {
    error_code error;
    const std::size_t n = call(error);
    if (error) throw boost::system::system_error(error);
    return n;
  }

  Fd socket_;
};

// Closing a socket with unread bytes sends a reset, which destroys the answer on its way to the
// client. So say that nothing more comes, and take in what the client still sends.
void close_gently(int fd) {
  using Clock = std::chrono::steady_clock;
  // The end is fixed once, so a client that keeps sending a little cannot stretch the five
  // seconds.
  const auto end = Clock::now() + std::chrono::seconds(5);
  ::shutdown(fd, SHUT_WR);
  std::array<char, 64 * 1024> ignored;
  for (;;) {
    const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(end - Clock::now());
    pollfd ready{fd, POLLIN, 0};
    // A negative time must not reach poll, which would take it for waiting without end.
    if (left.count() <= 0 || ::poll(&ready, 1, static_cast<int>(left.count())) == 0) return;
    // MSG_DONTWAIT keeps to the deadline: if poll was interrupted, recv gives EAGAIN instead of
    // blocking, and the loop looks at the clock again.
    const ssize_t n = ::recv(fd, ignored.data(), ignored.size(), MSG_DONTWAIT);
    if (n == 0 || (n < 0 && errno != EINTR && errno != EAGAIN)) return;
  }
}

// The text after "%"-decoding; none when it cannot be decoded or is not UTF-8.
std::optional<std::string> decode(std::string_view text) {
  const auto digit = [](char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    return -1;
  };
  std::string decoded;
  // "a%2Fb" becomes "a/b"; "%4" and "%zz" give none. A plus sign stays as it is, since this is a
  // path and not form data.
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text[i] != '%') {
      decoded += text[i];
      continue;
    }
    if (i + 2 >= text.size() || digit(text[i + 1]) < 0 || digit(text[i + 2]) < 0) return {};
    decoded += static_cast<char>(digit(text[i + 1]) * 16 + digit(text[i + 2]));
    i += 2;
  }
  if (!is_utf8(decoded)) return {};
  return decoded;
}

// An empty part may stand only at the end: "a/" passes, while "a//b" and "/a" do not, so a path
// that passes is never absolute. The rule about dots covers ".." as well as hidden files.
bool is_safe_path(std::string_view path) {
  if (path.find('\\') != std::string_view::npos || path.find('\0') != std::string_view::npos) {
    return false;
  }
  const auto parts = split(path, '/');
  for (std::size_t i = 0; i < parts.size(); ++i) {
    if (parts[i].empty() && i + 1 < parts.size()) return false;
    // Hidden files are nobody's business, but for the cleaned sound of a media file.
    const bool clean = parts.size() == 5 && i == 3 && parts[0] == "media" && parts[i] == ".clean";
    // "media/a/b/.clean/c" passes: five parts, with ".clean" as the fourth. In another place the
    // same name is refused.
    if (parts[i].starts_with('.') && !clean) return false;
  }
  return true;
}

// A path for the log: a segment that is a token is masked.
std::string masked(std::string_view path, const Door& door) {
  std::string text;
  for (const auto part : split(path, '/')) {
    text += door.opens(part) ? "<token>" : part;
    text += '/';
  }
  // Each part added a slash, the last one too, which the path itself did not have.
  text.pop_back();
  return text;
}

// Another program can ask a thousand times a second: a few lines a minute tell enough.
void log_refusal(const std::string& what) {
  constexpr int kMost = 10;
  static std::mutex mutex;
  static std::int64_t minute = 0;
  static int told = 0;
  const std::lock_guard lock(mutex);
  if (const auto now = now_secs() / 60; now != minute) {
    minute = now;
    told = 0;
  }
  // The tenth refusal writes its own line and then the notice; from the eleventh on nothing is
  // written until the minute changes.
  if (++told <= kMost) log("refused a " + what);
  if (told == kMost) log("further refused requests of this minute are not logged");
}

// One request and its answer on a connection.
class Exchange {
 public:
  Exchange(Wire& wire, beast::flat_buffer& buffer, Parser& parser, const Door& door,
           std::uint16_t port)
      : wire_(wire), buffer_(buffer), parser_(parser), door_(door), port_(port) {}

  // False when the connection ends with this answer.
  bool answer() {
    const std::string_view target = view(request().target());
    // "/abc/a/b?x=1" gives the token "abc" and the rest "a/b". The query is cut off before any
    // decoding, so a question mark written as %3F stays part of the name. Without a second slash
    // the token runs to the end and the rest is empty.
    const std::string_view path = target.substr(0, target.find_first_of("?#"));
    const auto slash = path.find('/', 1);
    const std::string_view token = path.starts_with('/') ? path.substr(1, slash - 1) : "";
    const std::string_view rest = slash == std::string_view::npos ? "" : path.substr(slash + 1);

    const bool is_refused = !comes_from_here() || is_service_worker();
    const unsigned refusal = is_refused ? 403 : !door_.opens(token) ? 404 : 0;
    // A page below a token may ask for an address that starts at "/" and so lacks the token. When
    // a page below /abc/ asks for "/img/a.png", it is sent to top("abc") followed by "/img/a.png".
    // Status 307 makes the client repeat the same method and body. A request refused with 403 is
    // not led on.
    if (const auto top = refusal == 404 ? top_of_page() : ""; !top.empty()) {
      return plain_answer(307, "", {{"Location", top + std::string(target)}});
    }
    if (refusal != 0) {
      log_refusal(std::string(view(request().method_string())) + " request for " +
                  cut_chars(to_utf8(masked(path, door_)), 200) + " (" + std::to_string(refusal) +
                  ")");
      return plain_answer(refusal, refusal == 403 ? "Forbidden" : "Not found");
    }
    // This comes before the check for GET, as the API takes POST. When the door has no api, such
    // an address is treated below like a file path.
    if (door_.api && rest.starts_with("api/")) return answer_api(rest.substr(4));
    if (request().method() != http::verb::get && request().method() != http::verb::head) {
      return plain_answer(405, "Method not allowed");
    }
    // Decoding must come before the check: is_safe_path would not see the dots in "%2e%2e".
    const auto decoded = decode(rest);
    if (!decoded || !is_safe_path(*decoded)) return plain_answer(400, "Bad path");
    return answer_file(*decoded, token);
  }

 private:
  const Request& request() const { return parser_.get(); }

  // Other sites' pages reach this port too; their Host or Origin gives them away.
  bool comes_from_here() const {
    // Both must match in full. On port 8123 the Host "localhost:8123" is refused although it leads
    // here, and so is the Origin "null". A missing Origin passes, since browsers leave it out of
    // many plain GET requests; a missing Host does not.
    const std::string host = "127.0.0.1:" + std::to_string(port_);
    if (view(request()[http::field::host]) != host) return false;
    const auto origin = request().find(http::field::origin);
    return origin == request().end() || view(origin->value()) == "http://" + host;
  }

  // Such a script of one page learns the addresses of all others of this port, with their tokens.
  bool is_service_worker() const { return request().count("Service-Worker") > 0; }

  // What the page that asks sees as the top of its site; empty when it is none of this door.
  std::string top_of_page() const {
    std::string_view page = view(request()[http::field::referer]);
    // The slash at the end matters: without it, port 812 would also match a page of port 8123.
    const std::string here = "http://127.0.0.1:" + std::to_string(port_) + "/";
    if (!door_.top || !page.starts_with(here)) return "";
    page.remove_prefix(here.size());
    const std::string_view token = page.substr(0, page.find('/'));
    return door_.opens(token) ? door_.top(token) : "";
  }

  bool answer_api(std::string_view method) {
    if (request().method() != http::verb::post) return plain_answer(405, "Use POST");
    if (!read_body()) return plain_answer(413, "Too large");
    std::string text;
    try {
      text = door_.api(method, request().body());
    } catch (const std::exception& error) {
      plain("Something went wrong inside the app. Please try again.", error.what());
      text = R"({"error":"Something went wrong inside the app. Please try again.","ok":false})";
    }
    return send(
        200, {{"Content-Type", "application/json; charset=utf-8"}, {"Cache-Control", "no-store"}},
        text);
  }

  bool read_body() {
    // A length that is announced and too large is turned away without reading on. A chunked body
    // announces none and passes as 0; there the parser counts against body_limit while it reads.
    if (parser_.content_length().value_or(0) > kLargestBody) return false;
    parser_.body_limit(kLargestBody);
    error_code error;
    // Such a client holds its body back until it gets status 100; without that, both sides could
    // wait for each other.
    if (beast::iequals(request()[http::field::expect], "100-continue")) {
      const http::response<http::empty_body> go_on(http::status::continue_, request().version());
      http::write(wire_, go_on, error);
    }
    if (!parser_.is_done()) http::read(wire_, buffer_, parser_, error);
    return !error;
  }

  bool answer_file(std::string_view path, std::string_view token) {
    std::optional<Served> served;
    try {
      served = door_.file(path, token);
    } catch (const std::exception& error) {
      return plain_answer(500, plain("Read error", error.what()));
    }
    if (!served) return plain_answer(404, "Not found");
    // Text goes out whole with status 200: a Range header counts only for files on disk. The type
    // must be filled in, as no extension is looked at here.
    if (const auto* text = std::get_if<std::string>(&served->body)) {
      Headers headers = {{"Content-Type", served->type}, {"Cache-Control", served->cache}};
      headers.insert(headers.end(), served->headers.begin(), served->headers.end());
      return send(200, headers, *text);
    }
    return stream(std::get<std::filesystem::path>(served->body), *served);
  }

  bool stream(const std::filesystem::path& path, const Served& served) {
    const auto range = request().find(http::field::range);
    FilePart part = open_part(
        path, range == request().end() ? std::nullopt : std::optional(view(range->value())));
    if (part.status == 404) return plain_answer(404, "Not found");
    const std::string size = std::to_string(part.size);
    if (part.status == 416) {
      return plain_answer(416, "Range not satisfiable",
                          {{"Content-Range", "bytes */" + size}, {"Accept-Ranges", "bytes"}});
    }
    const std::string type =
        served.type.empty() ? std::string(content_type(path.filename().string())) : served.type;
    Headers headers = {
        {"Content-Type", type}, {"Accept-Ranges", "bytes"}, {"Cache-Control", served.cache}};
    headers.insert(headers.end(), served.headers.begin(), served.headers.end());
    if (part.status == 206) {
      // The last position is included: start 100 and length 50 in a file of 1000 bytes give "bytes
      // 100-149/1000". With 206 the length is at least 1.
      headers.emplace_back("Content-Range", "bytes " + std::to_string(part.start) + "-" +
                                                std::to_string(part.start + part.length - 1) + "/" +
                                                size);
    }
    // False also when the client wants the connection closed or a body is still unread, and the
    // file must follow even then. That is why send_part stands first in the last line: with the
    // order turned, such an answer would go out without its body.
    const bool goes_on = send_head(part.status, headers, part.length);
    if (request().method() == http::verb::head) return goes_on;
    // Patches replace bytes without moving others, so the length already sent in the head stays
    // right.
    if (served.silent) part.patches = without_sound(part.file.get(), part.size);
    return send_part(wire_.fd(), part) && goes_on;
  }

  bool plain_answer(unsigned status, std::string_view text, Headers more = {}) {
    more.insert(more.begin(), {"Content-Type", "text/plain; charset=utf-8"});
    return send(status, more, text);
  }

  bool send(unsigned status, const Headers& headers, std::string_view body) {
    return send_message(status, headers, body, body.size(), request().method() == http::verb::head);
  }
  bool send_head(unsigned status, const Headers& headers, std::uint64_t length) {
    return send_message(status, headers, {}, length, true);
  }

  bool send_message(unsigned status, const Headers& headers, std::string_view body,
                    std::uint64_t length, bool only_head) {
    using Body = http::span_body<const char>;
    // A body that nobody read would be taken for the next request.
    const bool goes_on = request().keep_alive() && parser_.is_done();
    http::response<Body> response(http::int_to_status(status), request().version());
    // insert adds and does not replace, so a name that comes twice in headers is sent twice.
    for (const auto& [name, value] : headers) response.insert(name, value);
    response.body() = beast::span<const char>(body.data(), body.size());
    // Not always the size of body: for HEAD and for streamed files the head names bytes that this
    // call does not send.
    response.content_length(length);
    response.keep_alive(goes_on);
    http::response_serializer<Body> serializer(response);
    error_code error;
    if (only_head) {
      http::write_header(wire_, serializer, error);
    } else {
      http::write(wire_, serializer, error);
    }
    return goes_on && !error;
  }

  Wire& wire_;
  beast::flat_buffer& buffer_;
  Parser& parser_;
  const Door& door_;
  const std::uint16_t port_;
};

void converse(Wire wire, const Door& door, std::uint16_t port) {
  beast::flat_buffer buffer;  // may already hold the next request
  for (bool goes_on = true; goes_on;) {
    // A parser takes a single message, so each request needs a new one; only the buffer is carried
    // over.
    Parser parser;
    parser.header_limit(kLargestHead);
    // With a lower limit read_header itself would fail on a large Content-Length, and the client
    // would get no answer. read_body sets the real limit.
    parser.body_limit(std::numeric_limits<std::uint64_t>::max());  // judged behind the gate
    error_code error;
    http::read_header(wire, buffer, parser, error);
    // Also the usual end, when the client has closed the connection.
    if (error) return;
    goes_on = Exchange(wire, buffer, parser, door, port).answer();
  }
  close_gently(wire.fd());
}

void name_thread(const char* name) { ::pthread_setname_np(::pthread_self(), name); }

}  // namespace

Result<std::shared_ptr<Listener>> bind_local(std::uint16_t port) {
  const auto failed = [&] {
    return fail("Could not start the local server on port " + std::to_string(port) + ": " +
                last_error().message());
  };
  Fd socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
  if (!socket) return failed();
  // A restart finds the port free although old connections still rest on it.
  const int on = 1;
  ::setsockopt(socket.get(), SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(port);
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t size = sizeof address;
  auto* const raw = reinterpret_cast<sockaddr*>(&address);
  // From listen on the system queues connections, so clients can connect before serve runs.
  // getsockname writes the real port into address; with port 0 it is known only from here, and the
  // Host check depends on it.
  if (::bind(socket.get(), raw, size) != 0 || ::listen(socket.get(), SOMAXCONN) != 0 ||
      ::getsockname(socket.get(), raw, &size) != 0) {
    return failed();
  }
  return std::make_shared<Listener>(std::move(socket), ntohs(address.sin_port));
}

std::uint16_t port_of(const Listener& listener) { return listener.port; }

void serve(std::shared_ptr<Listener> listener, Door door) {
  // serve returns at once, so the captures keep the listener and the door alive. The connection
  // threads hold the door too.
  std::thread([listener = std::move(listener),
               door = std::make_shared<const Door>(std::move(door))] {
    name_thread("http");
    for (;;) {
      Fd socket(::accept4(listener->socket.get(), nullptr, nullptr, SOCK_CLOEXEC));
      if (!socket) {
        // Without free descriptors the connection waits in the queue; look again soon.
        if (errno != EINTR && errno != ECONNABORTED) {
          // Without the pause a lasting error would keep this loop spinning.
          std::this_thread::sleep_for(std::chrono::milliseconds(50));
        }
        continue;
      }
      // The head of a file answer and the file itself leave in separate calls. By default a small
      // piece could wait until the client has confirmed the one before.
      const int on = 1;
      ::setsockopt(socket.get(), IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
      try {
        std::thread([wire = Wire(std::move(socket)), door, port = listener->port]() mutable {
          name_thread("http-req");
          // An exception that leaves a thread ends the whole process, so it must stop here.
          try {
            converse(std::move(wire), *door, port);
          } catch (const std::exception& error) {
            log(std::string("a connection ended: ") + error.what());
          }
        }).detach();
      } catch (const std::system_error& error) {
        log("no thread for a request: " + error.code().message());
      }
    }
  }).detach();
}

}  // namespace ovr
