console.log('QOR');
