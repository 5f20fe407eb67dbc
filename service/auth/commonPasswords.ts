/** The most common passwords that would otherwise be accepted: eight characters and a digit. */
export const commonPasswords = new Set(
  `12345678 123456789 1234567890 12345678910 87654321 987654321 0987654321 11111111 00000000 22222222 88888888 99999999 12341234 11223344
  12121212 1q2w3e4r 1q2w3e4r5t 1qaz2wsx 1qazxsw2 q1w2e3r4 zaq12wsx qwer1234 qwerty12 qwerty123 qwerty1234 qwertyuiop1 asdf1234 asdfghjkl1
  abcd1234 abc12345 abcdef123 aa123456 a1234567 a12345678 123456789a 1234567a 12345678a 123qweasd 123qwe123 123abc123 password1 password12
  password123 password1234 password01 passw0rd p@ssw0rd p@ssword1 pass1234 passwort1 passwort123 hallo123 welcome1 welcome123 willkommen1
  iloveyou1 iloveyou2 princess1 sunshine1 football1 baseball1 superman1 charlie1 michael1 jennifer1 computer1 letmein1 letmein123 trustno1
  dragon123 monkey123 master123 shadow123 summer123 winter123 admin123 admin1234 administrator1 changeme1 changeme123 default1 test1234
  testtest1 secret123 access14 internet1 samsung1 google123 starwars1 pokemon123 liverpool1 chelsea1 arsenal1 tavrin123 tavrin1234`.split(
    /\s+/,
  ),
);
