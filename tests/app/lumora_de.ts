<?xml version="1.0" encoding="utf-8"?>
<!-- After a change: lrelease lumora_de.ts -->
<TS version="2.1" language="de">
<context>
    <name>Lumora</name>
    <message>
        <source>Error</source>
        <translation>Fehler</translation>
    </message>
</context>
</TS>
