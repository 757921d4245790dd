"""An FTP server for the tests: ftpserver.py FOLDER [manner ...]

Serves the folder to ann and prints its port. The manners:

silent     accepts a connection and says nothing
broken     goes away in the middle of each file
secretive  lists no folder
rude       doesn't answer a goodbye
homely     a log-in leads to /home, and nothing can be written elsewhere
strict     takes nothing in the clear; uses cert.pem and key.pem beside the folder
halfway    encrypts the log-in alone
clumsy     fails to encrypt files, though it agrees to
ancient    answers 521 when a folder to be made exists
decomposed lists letters and their accents one by one
"""
import os
import socket
import sys
import unicodedata

from pyftpdlib.authorizers import DummyAuthorizer
from pyftpdlib.filesystems import AbstractedFS
from pyftpdlib.handlers import DTPHandler, FTPHandler, TLS_DTPHandler, TLS_FTPHandler
from pyftpdlib.servers import FTPServer

folder, *manners = sys.argv[1:]
if "silent" in manners:
    listener = socket.create_server(("127.0.0.1", 0))
    print(listener.getsockname()[1], flush=True)
    connections = [listener.accept()]
    sys.stdin.read()


class BrokenTransfer(DTPHandler):
    def handle_read_event(self):
        os._exit(1)


class EncryptedTransfer(TLS_DTPHandler):
    # The base class hangs up when the handshake begins before a file is named.
    def readable(self):
        return True


class DecomposedNames(AbstractedFS):
    def listdir(self, path):
        return [unicodedata.normalize("NFD", name) for name in super().listdir(path)]


encrypted = {"strict", "halfway", "clumsy"} & set(manners)
writing = "elradfmwMT"


class Handler(TLS_FTPHandler if encrypted else FTPHandler):
    authorizer = DummyAuthorizer()
    certfile = folder + "/../cert.pem"
    keyfile = folder + "/../key.pem"
    tls_control_required = tls_data_required = "strict" in manners

    def on_login(self, username):
        if "homely" in manners:
            self.fs.cwd = "/home"

    def ftp_MKD(self, path):
        if "ancient" in manners and os.path.isdir(path):
            self.respond("521 The folder exists.")
        else:
            super().ftp_MKD(path)


Handler.authorizer.add_user("ann", "pass wörd", folder, perm="elr" if "homely" in manners else writing)
if "homely" in manners:
    Handler.authorizer.override_perm("ann", folder + "/home", writing, recursive=True)
if "decomposed" in manners:
    Handler.abstracted_fs = DecomposedNames
if "strict" in manners:
    Handler.dtp_handler = EncryptedTransfer
if "broken" in manners:
    Handler.dtp_handler = BrokenTransfer
if "secretive" in manners:
    Handler.ftp_NLST = lambda handler, path: handler.respond("550 Nobody may look.")
if "rude" in manners:
    Handler.ftp_QUIT = lambda handler, line: None
if "halfway" in manners:
    Handler.ftp_PROT = lambda handler, level: handler.respond("536 Files go in the clear.")
server = FTPServer(("127.0.0.1", 0), Handler)
print(server.address[1], flush=True)
server.serve_forever()
