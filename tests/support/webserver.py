"""A web server for the tests: webserver.py FOLDER

Prints its port. GET answers with the folder's file of that name, else with its file "answer"; POST answers with
"answer" after writing the form as another program reads it to form.json. Both use the number in the file "status".
Paths that begin with /silent get no answer, those with /to/ lead to the address behind that.
"""
import email
import email.policy
import http.server
import json
import os
import sys
import threading

folder = sys.argv[1]


def read(name):
    try:
        with open(os.path.join(folder, name.strip("/")), "rb") as file:
            return file.read()
    except OSError:
        return None


class Handler(http.server.BaseHTTPRequestHandler):
    def log_message(self, *arguments):
        pass

    def answer(self, content):
        with open(folder + "/requests.txt", "a") as log:
            log.write(self.command + " " + self.path + "\n")
        if self.path.startswith("/silent"):
            threading.Event().wait()
        if self.path.startswith("/to/"):
            self.send_response(302)
            self.send_header("Location", self.path[4:])
            self.send_header("Content-Length", "0")
            self.end_headers()
            return
        self.send_response(200 if content is not None and read("status") is None else int(read("status") or 404))
        self.send_header("Content-Length", str(len(content or b"")))
        self.end_headers()
        self.wfile.write(content or b"")

    def do_GET(self):
        content = read(self.path.split("?")[0])
        self.answer(read("answer") if content is None else content)

    def do_POST(self):
        body = self.rfile.read(int(self.headers["Content-Length"]))
        kind, boundary = self.headers["Content-Type"].split("; boundary=")
        message = email.message_from_bytes(
            f'Content-Type: {kind}; boundary="{boundary}"\r\n\r\n'.encode() + body, policy=email.policy.HTTP)
        parts = [{"name": part.get_param("name", header="content-disposition"), "file": part.get_filename(),
                  "type": part.get_content_type(), "content": part.get_payload(decode=True).hex()}
                 for part in message.iter_parts()]
        with open(folder + "/form.json", "w") as out:
            json.dump({"parts": parts, "authorization": self.headers.get("Authorization", "")}, out)
        self.answer(read("answer"))


server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Handler)
server.daemon_threads = True
print(server.server_address[1], flush=True)
server.serve_forever()
