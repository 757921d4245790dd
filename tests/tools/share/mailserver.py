"""A mail server for the tests: mailserver.py FOLDER starttls|tls|none PLAIN|LOGIN

Uses cert.pem and key.pem of the folder, prints its port, and writes what a mail program would
make of each message to mail.json there.
"""
import asyncio
import email
import email.policy
import json
import ssl
import sys

from aiosmtpd.smtp import SMTP, AuthResult

folder, security, mechanism = sys.argv[1:]


class Handler:
    async def handle_RCPT(self, server, session, envelope, address, options):
        if address.startswith("nobody@"):
            return "550 No such user"
        envelope.rcpt_tos.append(address)
        return "250 OK"

    async def handle_DATA(self, server, session, envelope):
        message = email.message_from_bytes(envelope.content, policy=email.policy.default)
        with open(folder + "/mail.json", "w") as out:
            json.dump({
                "to": envelope.rcpt_tos,
                "subject": message["subject"],
                "body": message.get_body().get_content(),
                "files": {part.get_filename(): part.get_content().hex() for part in message.iter_attachments()},
            }, out)
        return "250 OK"


def authenticate(server, session, envelope, used, login):
    return AuthResult(success=(login.login, login.password) == (b"ann", "pass wörd".encode()), handled=False)


async def main():
    context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    context.load_cert_chain(folder + "/cert.pem", folder + "/key.pem")
    upgrade = security == "starttls"
    server = await asyncio.get_running_loop().create_server(
        lambda: SMTP(Handler(), hostname="localhost", tls_context=context if upgrade else None,
                     require_starttls=upgrade, auth_require_tls=upgrade, auth_required=True,
                     authenticator=authenticate, auth_exclude_mechanism={"PLAIN", "LOGIN"} - {mechanism}),
        "127.0.0.1", 0, ssl=context if security == "tls" else None)
    print(server.sockets[0].getsockname()[1], flush=True)
    await server.serve_forever()

asyncio.run(main())
