#!/usr/bin/python3
"""A small installation service, to try the downloader with.

    service.py FOLDER [PORT [NGINX]]

FOLDER/files holds what can be bought; without FOLDER/account.json, an account that has bought all of it is made.
It tells how to set the downloader up, and a link that starts it. The account is read anew for each request:

    {"user": "anna@example.org", "password": "secret", "language": "en", "products":
       [{"Id": 1, "Name": "Alps", "Description": "", "Links": [{"File": "Alps_2026.vmap", "Path": "/documents/Maps/"}]}]}

"Url", "Size" and "Name" of a link follow from its file. "replies" may hold other texts for a request:
{"VERSIONUPDATE": "ERROR 1"}, a number of seconds to say nothing, or an object. With a "version" above the
downloader's, files/VarnoGPSDownloader_step2.pkg is offered as its update; "digest" may give a false one.
FOLDER/requests.log has what was asked, FOLDER/access.log which files were fetched.
"""
import base64
import hashlib
import http.server
import json
import os
import signal
import subprocess
import sys
import time
import urllib.parse
import zlib

import twofish

KEY = "Bad parcel code, send us later."
NOTHING_NEWER = "ERROR 2526"
PACKAGE = "VarnoGPSDownloader_step2.pkg"
NGINX = """daemon off; master_process off; pid nginx.pid; error_log nginx.log;
events {}
http {
  access_log access.log; sendfile on; default_type application/octet-stream;
  client_body_temp_path temp; proxy_temp_path temp; fastcgi_temp_path temp; uwsgi_temp_path temp; scgi_temp_path temp;
  server {
    listen 127.0.0.1:PORT ssl; ssl_certificate cert; ssl_certificate_key key;
    location /files/ { root .; }
    location /installwizard/ { proxy_pass http://127.0.0.1:BEHIND; proxy_read_timeout 300; access_log off; }
  }
}
"""
folder, port = os.path.abspath(sys.argv[1]), int(sys.argv[2]) if len(sys.argv) > 2 else 8443
nginx = sys.argv[3] if len(sys.argv) > 3 else "nginx"
os.makedirs(os.path.join(folder, "files"), exist_ok=True)
os.chdir(folder)


def make_account():
    links = [{"File": name, "Path": "/documents/Maps/"} for name in sorted(os.listdir("files")) if name != PACKAGE]
    return {"user": "anna@example.org", "password": "secret", "language": "en",
            "products": [{"Id": 1, "Name": "Maps", "Description": "All that is here", "Links": links}]}


def account():
    with open("account.json", encoding="utf-8") as file:
        return json.load(file)


def link(known):
    """What the maker's page hands over when the user follows its link."""
    record = {"loginOK": True, "sessionId": "page", "Idioma": known.get("language", "en"), "Email": known["user"],
              "Pwd": known["password"], "Token": "of the page"}
    return "varnoinstallwizard:" + base64.b64encode(
        twofish.encipher(KEY, zlib.compress(json.dumps(record).encode()))).decode()


def login(known, asked):
    if (asked["usr"], asked["pwd"], asked["Token"]) != (known["user"], known["password"], "of the page"):
        return {"errorMsg": "", "loginOK": False}
    return {"errorMsg": "", "loginOK": True, "SessionId": "S&1", "Token": "T"}


def complete(file):
    name = file["File"]
    here = os.path.join("files", name)
    size = os.path.getsize(here) if os.path.isfile(here) else 0
    url = f"https://localhost:{port}/files/{urllib.parse.quote(name)}"
    return {"Url": url, "Size": size, "Name": name, "Optional": False, **file}


def products(known, asked):
    if (asked["sessionId"], asked["Token"]) != ("S&1", "T"):
        return {"sessionOK": False}
    bought = [{**product, "Links": [complete(file) for file in product["Links"]]} for product in known["products"]]
    return {"sessionOK": True, "UserName": "Anna", "Email": known["user"], "Products": bought}


def update(known, asked):
    if known.get("version", 0) <= int(asked["version"] or 0):
        return NOTHING_NEWER
    with open(os.path.join("files", PACKAGE), "rb") as package:
        digest = hashlib.md5(package.read()).hexdigest()
    return {"Url": f"https://localhost:{port}/files/VarnoGPSDownloader.pkg", "hash_md5": known.get("digest", digest),
            "Size": os.path.getsize(os.path.join("files", PACKAGE)), "version": known["version"]}


ANSWERS = {"LOGINCHECK": login, "PRODUCTSTOINSTALL": products, "VERSIONUPDATE": update}


class Service(http.server.BaseHTTPRequestHandler):
    def do_GET(self):
        enciphered = urllib.parse.parse_qs(urllib.parse.urlsplit(self.path).query)["par"][0]
        request = twofish.decipher(KEY, bytes.fromhex(enciphered)).decode()
        with open("requests.log", "a", encoding="utf-8") as log:
            log.write(request + "\n")
        asked = {name: value.replace("%26", "&")
                 for name, _, value in (pair.partition("=") for pair in request.split("&"))}
        known = account()
        reply = known.get("replies", {}).get(asked["func"]) or ANSWERS[asked["func"]](known, asked)
        if isinstance(reply, int):
            time.sleep(reply)
        text = reply if isinstance(reply, str) else json.dumps(reply, ensure_ascii=False)
        body = twofish.encipher(KEY, text.encode()).hex().upper().encode()
        self.send_response(200)
        self.send_header("Content-Length", str(len(body)))
        self.end_headers()
        self.wfile.write(body)

    def log_message(self, *_):
        pass


if not os.path.exists("account.json"):
    with open("account.json", "w", encoding="utf-8") as new:
        json.dump(make_account(), new, indent=2)
if not os.path.exists("cert"):
    subprocess.run("openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -days 3650 -keyout key -out cert"
                   " -subj /CN=localhost -addext subjectAltName=DNS:localhost".split(), check=True, capture_output=True)
server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Service)
with open("nginx.conf", "w", encoding="utf-8") as conf:
    conf.write(NGINX.replace("PORT", str(port)).replace("BEHIND", str(server.server_port)))
with open("link", "w", encoding="utf-8") as file:
    file.write(link(account()))
print(f"""In VarnoGPSDownloader-CustomInfo.plist: <key>SERVIDOR_WWW_COM</key><string>localhost:{port}</string>

    SSL_CERT_FILE={folder}/cert build/VarnoGPSDownloader '{link(account())}'
""", flush=True)
files = subprocess.Popen([nginx, "-p", folder, "-c", "nginx.conf", "-e", "nginx.log"])
signal.signal(signal.SIGTERM, lambda *_: sys.exit())
try:
    server.serve_forever()
finally:
    files.terminate()
