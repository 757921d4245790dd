"""An FTP server for the tests: ftpserver.py FOLDER [silent|broken|secretive]

Serves the folder to ann and prints its port. A silent server accepts a connection and says nothing; a
broken one goes away in the middle of each file; a secretive one lists no folder.
"""
import os
import socket
import sys

from pyftpdlib.authorizers import DummyAuthorizer
from pyftpdlib.handlers import DTPHandler, FTPHandler
from pyftpdlib.servers import FTPServer

folder, *manner = sys.argv[1:]
if manner == ["silent"]:
    listener = socket.create_server(("127.0.0.1", 0))
    print(listener.getsockname()[1], flush=True)
    connections = [listener.accept()]
    sys.stdin.read()


class BrokenTransfer(DTPHandler):
    def handle_read_event(self):
        os._exit(1)


authorizer = DummyAuthorizer()
authorizer.add_user("ann", "pass wörd", folder, perm="elradfmwMT")
FTPHandler.authorizer = authorizer
if manner == ["broken"]:
    FTPHandler.dtp_handler = BrokenTransfer
if manner == ["secretive"]:
    FTPHandler.ftp_NLST = lambda handler, path: handler.respond("550 Nobody may look.")
server = FTPServer(("127.0.0.1", 0), FTPHandler)
print(server.address[1], flush=True)
server.serve_forever()
