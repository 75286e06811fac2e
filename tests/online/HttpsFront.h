/*
 * The constructor makes a key and a certificate for localhost with openssl, writes nginx's
 * configuration beside them, starts nginx and points SSL_CERT_FILE at the certificate. Ready()
 * tells whether nginx answers, and the destructor takes the variable away.
 */
#pragma once
#include <cstdlib>
#include <fstream>

#include "support/TestServer.h"

// nginx with https before a server on another port of loopback. Transfers trust its certificate while it
// lives.
class HttpsFront {
public:
    // `folder` exists, and holds nothing that is still needed.
    HttpsFront(const std::string& folder, int server) {
        const std::string makeKey =
            " && openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -keyout key -out cert "
            "-subj /CN=localhost -addext subjectAltName=DNS:localhost 2>/dev/null";
        // If openssl fails, nginx_ stays null, Ready() is false and the environment is left alone.
        if (system(("cd '" + folder + "'" + makeKey).c_str())) return;
        // Puts nginx's temporary files into the folder too, as its default places may not be
        // writable.
        std::string paths;
        for (const char* kind : {"client_body", "proxy", "fastcgi", "uwsgi", "scgi"})
            paths += std::string(kind) + "_temp_path temp;";
        // The stream is a temporary, closed at the end of this statement, so the configuration is
        // complete on disk before nginx starts. With the daemon off, nginx stays the process that
        // ServerProcess started.
        std::ofstream(folder + "/conf")
            << "daemon off; master_process off; pid pid; events {} http { access_log off; "
               "client_max_body_size 0; "
            << paths << " server { listen 127.0.0.1:" << port_
            << " ssl; ssl_certificate cert; ssl_certificate_key key; location / { proxy_pass "
               "http://127.0.0.1:"
            << server
            << "; proxy_set_header Host $http_host; proxy_set_header X-Forwarded-Proto https; } } }";
        nginx_ =
            std::make_unique<ServerProcess>(std::vector<std::string>{ServerProgram("usr/sbin/nginx"), "-p",
                                                                     folder, "-c", "conf", "-e", "log"},
                                            port_);
        setenv("SSL_CERT_FILE", (folder + "/cert").c_str(), 1);
    }
    HttpsFront(const HttpsFront&) = delete;
    ~HttpsFront() { unsetenv("SSL_CERT_FILE"); }

    bool Ready() const { return nginx_ && nginx_->Ready(); }
    std::string Host() const { return "localhost:" + std::to_string(port_); }  // asked by https

private:
    const int port_ = FreePort();
    std::unique_ptr<ServerProcess> nginx_;
};
