process.stdout.write('Orvane\n');
